// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { Notification } from '../../../src/components/notification';
import { ComponentRegistry } from '../../../src/registries/component-registry';
import { NotifWrapper } from './notif-wrapper';

// The real component set is used, so these tests cover the way from the registry through the set
// to the mark.
vi.mock('quenby-component-kit', () => import('../../../src/components/injected-component-set'));

const registered: (() => null)[] = [];
afterEach(() => {
  removeRendered();
  // splice(0) empties the list while it hands over its items, so the next test starts with none. A
  // notice that a test has already unregistered is simply unregistered again.
  for (const notice of registered.splice(0)) ComponentRegistry.unregister(notice);
  vi.unstubAllGlobals();
});

/**
 * Makes a new component at each call, since the registry tells notices apart by component. The
 * cast only fits it to the type of the list above.
 */
function notice(name: string, priority: string, isError = false) {
  const Banner = () => (
    <Notification title={name} priority={priority} isError={isError} isDismissable />
  );
  Banner.displayName = name;
  return Banner as unknown as () => null;
}

/** As packages do while the window is open. */
const change = (update: () => void) =>
  act(async () => {
    update();
    // Waiting inside act lets updates that come a little after the call reach the page before the
    // next expect.
    await new Promise(resolve => setTimeout(resolve, 50));
  });
const add = (...notices: (() => null)[]) =>
  change(() => {
    registered.push(...notices);
    for (const each of notices) {
      ComponentRegistry.register(each, { role: 'RootSidebar:Notifications' });
    }
  });
/**
 * The status line is a portal directly under the body, outside the rendered container.
 */
const spoken = () => document.querySelector('body > [role=status]')?.textContent;
const marked = () =>
  [...document.querySelectorAll('.highest-priority .title')].map(title => title.textContent.trim());

it('shows only the most urgent notice, whoever comes, goes or is dismissed', async () => {
  vi.stubGlobal('AppEnv', { savedState: {} });
  render(<NotifWrapper />);
  expect(marked()).toEqual([]);
  const seventh = notice('seven', '7');
  // Two notices share priority 5 and one has none, yet a single banner may carry the mark. Once
  // "seven" has gone, the first of the equals gets it.
  await add(notice('five', '5'), notice('other five', '5'), notice('none', ''), seventh);
  expect(marked()).toEqual(['seven']);
  expect(spoken()).toBe('seven');
  await change(() => ComponentRegistry.unregister(seventh));
  expect(marked()).toEqual(['five']);
  // Priorities are strings but must be compared as numbers: as text, "10" would come before "5".
  await add(notice('ten', '10'));
  expect(marked()).toEqual(['ten']);
  await change(() => document.querySelector<HTMLElement>('.highest-priority .action')!.click());
  expect(marked()).toEqual(['five']);
});

it('keeps the mark when a banner is drawn with other classes', async () => {
  let isError = false;
  // Calls the banner as a function instead of drawing it as an element. Its type is new each time,
  // and React would replace the whole banner; this way the same element stays and only its classes
  // change.
  const Changing = () => notice('changing', '1', isError)();
  Changing.displayName = 'changing';
  await add(Changing);
  const { draw } = render(<NotifWrapper key="a" />);
  isError = true;
  await change(() => draw(<NotifWrapper key="a" />));
  expect(document.querySelector('.error.highest-priority')).not.toBeNull();
});
