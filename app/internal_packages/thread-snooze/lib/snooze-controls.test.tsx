// @vitest-environment jsdom
import { act, type ReactElement } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { Thread } from '../../../src/flux/models/thread';
import { snoozeThreads } from './snooze-actions';
import { ToolbarSnooze } from './snooze-buttons';
import { SnoozePopover } from './snooze-popover';

const { hub } = vi.hoisted(() => ({
  hub: { done: [] as string[], opened: null as unknown, isInbox: true, isOnTop: true },
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/announcement')),
  ...(await import('../../../src/intl')),
  DateUtils: await import('../../../src/date-utils'),
  useTopSheetCheck: () => () => hub.isOnTop,
  Actions: {
    openPopover: (content: object) => (hub.opened = content),
    closePopover: () => hub.done.push('closePopover'),
    popSheet: () => hub.done.push('popSheet'),
  },
  FocusedPerspectiveStore: {
    listen: () => () => {},
    current: () => ({ isInbox: () => hub.isInbox }),
  },
}));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/bind-global-commands')),
  ...(await import('../../../src/components/date-input')),
  ...(await import('../../../src/components/retina-img')),
  ...(await import('../../../src/components/roving-tab-index-toolbar')),
  ...(await import('../../../src/components/use-stores')),
}));

const showErrorDialog = vi.fn();
const threads = [new Thread({ id: 'a', accountId: 'ann' })];
let pressKey: (() => void) | undefined;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2027, 0, 6, 14, 37), toFake: ['Date'] });
  const add = (_body: object, commands: Record<string, () => void>) => {
    pressKey = commands['core:snooze-item'];
    return { dispose: () => (pressKey = undefined) };
  };
  vi.stubGlobal('AppEnv', { commands: { add }, showErrorDialog, config: { get: () => false } });
  Object.assign(hub, { done: [], opened: null, isInbox: true, isOnTop: true });
});
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
});

it('asks by key until when, for what is in sight and only in an inbox', () => {
  const { draw } = render(<ToolbarSnooze items={threads} />);
  hub.isOnTop = false;
  pressKey!();
  expect(hub.opened).toBe(null);
  hub.isOnTop = true;
  pressKey!();
  expect((hub.opened as ReactElement<object>).props).toMatchObject({ threads });

  hub.isInbox = false;
  draw(<ToolbarSnooze items={[...threads]} />);
  expect(pressKey).toBeUndefined();
});

it.each([
  ['Later Today', new Date(2027, 0, 6, 17)],
  ['This Weekend', new Date(2027, 0, 9, 9)],
  ['Next Month', new Date(2027, 1, 1, 9)],
])('puts off until %s', (label, date) => {
  const snoozed = vi.fn();
  const stop = snoozeThreads.listen(snoozed);
  const swipeCallback = vi.fn();
  const popover = <SnoozePopover threads={threads} swipeCallback={swipeCallback} />;
  const { container, draw } = render(popover);
  const choice = [...container.querySelectorAll('button')].find(
    ({ textContent }) => textContent === label,
  );
  act(() => choice!.click());
  const until = date.toISOString().replace('.000Z', 'Z');
  expect(snoozed.mock.calls).toEqual([[threads, until, label]]);
  expect(hub.done).toEqual(['closePopover', 'popSheet']);
  draw(null);
  expect(swipeCallback.mock.calls).toEqual([[true]]);
  stop();
});

it('stays open for a date that nobody understands, and tells a swiped row that it may come back', () => {
  const swipeCallback = vi.fn();
  const popover = <SnoozePopover threads={threads} swipeCallback={swipeCallback} />;
  const { container, draw } = render(popover);
  const field = container.querySelector('input')!;
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  act(() => {
    setValue.call(field, 'yesterday');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  act(() => {
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  });
  const message = "Sorry, we can't parse yesterday as a valid date.";
  expect(showErrorDialog.mock.calls).toEqual([[message]]);
  expect(hub.done).toEqual([]);
  draw(null);
  expect(swipeCallback.mock.calls).toEqual([[false]]);
});
