// @vitest-environment jsdom
import { Component, act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { applyBrowserLocalizations } from '../intl';
import { CommandRegistry } from '../registries/command-registry';
import { AutoFocuses } from './decorators/auto-focuses';
import { ListensToMovementKeys } from './decorators/listens-to-movement-keys';
import { KeyCommandsRegion } from './key-commands-region';
import { RovingTabIndexToolbar } from './roving-tab-index-toolbar';
import { TabGroupRegion } from './tab-group-region';

beforeEach(() => {
  // Only animation frames are faked, so frames() moves them by hand while other timers run by the
  // clock.
  vi.useFakeTimers({ toFake: ['requestAnimationFrame'] });
  // A new registry for each test, so that no handler outlives the test that added it.
  vi.stubGlobal('AppEnv', { commands: new CommandRegistry() });
});
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const focus = (id: string) => act(() => document.getElementById(id)!.focus());
const focusedId = () => document.activeElement?.id;
/**
 * A faked frame comes every 16 ms, so 11 frames are 176 ms.
 */
const frames = (count: number) => act(() => void vi.advanceTimersByTime(count * 16));
/** Whether the key was left to the browser. */
const press = (key: string, options: KeyboardEventInit = {}) => {
  // It must bubble to reach handlers on the elements around the focused one. Were it not
  // cancelable, preventDefault would do nothing and press would return true every time.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options });
  act(() => void document.activeElement!.dispatchEvent(event));
  return !event.defaultPrevented;
};

it('hears commands that are meant for it, and stops when it goes', () => {
  const [local, global] = [vi.fn(), vi.fn()];
  const { draw } = render(
    <>
      <KeyCommandsRegion localHandlers={{ 'a:b': local }} globalHandlers={{ 'a:b': global }}>
        <input id="inside" />
      </KeyCommandsRegion>
      <input id="outside" />
    </>,
  );
  focus('outside');
  AppEnv.commands.dispatch('a:b');
  focus('inside');
  AppEnv.commands.dispatch('a:b');
  // The first dispatch, with the focus outside, reaches only the global handler; the second
  // reaches both.
  expect([local.mock.calls.length, global.mock.calls.length]).toEqual([1, 2]);
  // Takes the region away. The global handler sits on document.body, which stays, so it has to be
  // removed explicitly.
  draw(null);
  AppEnv.commands.dispatch('a:b');
  expect(global).toHaveBeenCalledTimes(2);
});

it('loses the focus only when it stays elsewhere', () => {
  const told: string[] = [];
  const { container } = render(
    <>
      <KeyCommandsRegion
        onFocusIn={() => told.push('in')}
        onFocusOut={last => told.push(`out of ${(last as Element).id}`)}
      >
        <input id="one" />
        <input id="two" />
      </KeyCommandsRegion>
      <input id="elsewhere" />
    </>,
  );
  const isFocused = () => container.querySelector('.key-commands-region.focused') !== null;
  focus('one');
  // A move within the region is no loss, even after 20 frames.
  focus('two');
  frames(20);
  focus('elsewhere');
  // Nine frames are too few for the loss to count, so coming back to the first field adds neither
  // 'out' nor another 'in'.
  frames(9);
  focus('one');
  frames(20);
  expect([told, isFocused()]).toEqual([['in'], true]);

  focus('elsewhere');
  // Eleven frames are enough, and the element told is the one that had the focus last.
  frames(11);
  expect([told, isFocused()]).toEqual([['in', 'out of one'], false]);

  focus('two');
  act(() => void window.dispatchEvent(new Event('browser-window-blur')));
  // The third entry is the 'in' for the second field. When the window loses the focus the class
  // goes at once, with no 'out' told by then.
  expect([told.length, isFocused()]).toEqual([3, false]);
});

it('leaves the caret to the field that has the focus by then', () => {
  render(
    <>
      <KeyCommandsRegion>
        <input id="region" />
      </KeyCommandsRegion>
      <div>
        <button id="passed" />
      </div>
      <div>
        <p id="text" tabIndex={0}>
          words
        </p>
      </div>
    </>,
  );
  const selection = document.getSelection()!;
  const endAt = (id: string) => {
    // The focus enters the region and leaves it again, which starts the wait that ends within the
    // 11 frames below.
    for (const each of ['region', 'passed', id]) focus(each);
    selection.selectAllChildren(document.getElementById('text')!);
    frames(11);
    // selectAllChildren makes one range, so 1 means that the selection was left alone and 0 that
    // it was cleared.
    return selection.rangeCount;
  };
  // The same text is selected both times. It stays selected only when the focus has ended up in
  // that text and not on the button.
  expect([endAt('passed'), endAt('text')]).toEqual([0, 1]);
});

it('goes round with Tab within a group of fields', () => {
  render(
    <TabGroupRegion>
      <input id="first" defaultValue="Ann" />
      <div id="skipped" tabIndex={-1} />
      <table id="within a text" contentEditable={false} />
      <div data-passed-by-tab>
        <div id="seldom" tabIndex={0} />
      </div>
      <input id="last" />
    </TabGroupRegion>,
  );
  focus('first');
  press('Tab');
  // On the way forward, Tab skips the element with tabIndex -1, the table that can't be edited and
  // the part marked data-passed-by-tab.
  expect(focusedId()).toBe('last');
  press('Tab', { shiftKey: true });
  // Going back, the marked part is not passed over, so the field in it can still be reached.
  expect(focusedId()).toBe('seldom');
  focus('last');
  press('Tab');
  expect(focusedId()).toBe('first');
  // The caret goes to the end of the text: 'Ann' has three letters.
  expect((document.activeElement as HTMLInputElement).selectionStart).toBe(3);
  press('Tab', { shiftKey: true });
  expect(focusedId()).toBe('last');
  // The key belongs to an input method, in Safari after the end of its word, too.
  expect(press('Tab', { isComposing: true })).toBe(true);
  // 229 is the key code that browsers give for a key an input method is handling.
  expect(press('Tab', { keyCode: 229 })).toBe(true);
  expect(focusedId()).toBe('last');
});

// The order on the page differs from the order in the code. The div with order -1 comes first, and
// in it back (order 0) precedes next (order 1), which gives back, next, archive, trash. The
// disabled button, the hidden one and the one in the inner toolbar are left out.
it('gives a toolbar one stop for Tab, and the arrows its buttons in the order of their places', async () => {
  const buttons = (withLast: boolean) => (
    <RovingTabIndexToolbar label="Tools">
      <button id="archive" />
      <button id="off" disabled />
      {withLast && <button id="trash" />}
      <div style={{ order: -1 }}>
        <button id="hidden" tabIndex={0} style={{ display: 'none' }} />
        <button id="next" style={{ order: 1 }} />
        <button id="back" />
      </div>
      <div role="toolbar">
        <button id="close" tabIndex={-1} />
      </div>
    </RovingTabIndexToolbar>
  );
  const { container, draw } = render(buttons(true));
  const stops = () => [...container.querySelectorAll('[tabindex="0"]')].map(({ id }) => id);
  // The stop is not there right after rendering, so the test waits for it.
  await vi.waitFor(() => expect(stops()).toEqual(['back']));
  focus('back');
  for (const [key, id] of [
    ['ArrowRight', 'next'],
    ['ArrowRight', 'archive'],
    ['End', 'trash'],
    ['ArrowRight', 'back'],
    ['ArrowLeft', 'trash'],
  ] as const) {
    press(key);
    // The focus and the only stop for Tab move together. From trash, the last one, ArrowRight goes
    // round to back, and ArrowLeft returns.
    expect([focusedId(), ...stops()]).toEqual([id, id]);
  }
  // Hebrew is written from right to left, so ArrowLeft now leads forward, from trash round to
  // back.
  applyBrowserLocalizations('he');
  press('ArrowLeft');
  expect(focusedId()).toBe('back');
  // Brings the stop back to trash, so that the next drawing removes the very button that holds it.
  press('ArrowRight');
  applyBrowserLocalizations('en');
  draw(buttons(false));
  // The stop moves to the button before the lost one, not to the start of the toolbar.
  await vi.waitFor(() => expect(stops()).toEqual(['archive']));
});

class Fields extends Component<{ focusElementWithTabIndex?: () => void }> {
  static readonly displayName = 'Fields';
  /**
   * Read again on the wrapped component below, which has to carry it over along with displayName.
   */
  static readonly containerRequired = false;
  readonly onArrowDown = vi.fn();
  readonly onTab = vi.fn();

  override render() {
    return (
      <div id="fields">
        <input id="plain" />
        <input id="second" tabIndex={2} />
        <input id="wanted" tabIndex={1} />
      </div>
    );
  }
}

it('puts the focus into the field that wants it most, once', () => {
  const Focusing = AutoFocuses(Fields, { onUpdate: false });
  const { draw } = render(<Focusing />);
  // The input with tabIndex 1 wins over the one with 2 and the one with none, although it comes
  // last.
  expect([focusedId(), Focusing.displayName, Focusing.containerRequired]).toEqual([
    'wanted',
    'Fields',
    false,
  ]);
  focus('plain');
  // A new key makes React mount a new instance, so the focus is taken again even with onUpdate
  // off.
  draw(<Focusing key="same" />);
  expect(focusedId()).toBe('wanted');
});

it('calls a component for the movements that it knows, and leaves the others to the views around it', () => {
  const around = vi.fn();
  const Moving = ListensToMovementKeys(Fields);
  const composed: Fields[] = [];
  // Replacing render gives the test hold of the instance inside the wrapper. It has to be a
  // function and not an arrow, as this is the instance.
  vi.spyOn(Fields.prototype, 'render').mockImplementation(function (this: Fields) {
    composed.push(this);
    return <input id="field" />;
  });
  render(
    <KeyCommandsRegion localHandlers={{ 'core:next-item': around, 'core:move-left': around }}>
      <Moving />
    </KeyCommandsRegion>,
  );
  focus('field');
  AppEnv.commands.dispatch('core:next-item');
  AppEnv.commands.dispatch('core:move-left');
  const { onArrowDown, onTab } = composed.at(-1)!;
  // Fields has onArrowDown, so the region around it does not hear core:next-item. It has nothing
  // for core:move-left, which goes on to the region.
  expect([onArrowDown.mock.calls.length, around.mock.calls.length]).toEqual([1, 1]);
  // Tab is taken by onTab and kept from the browser, while Shift+Tab is left to it and does not
  // count as Tab.
  expect([press('Tab'), press('Tab', { shiftKey: true }), onTab.mock.calls.length]).toEqual([
    false,
    true,
    1,
  ]);
});
