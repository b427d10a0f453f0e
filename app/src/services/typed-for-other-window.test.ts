// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';

const state = { window: { isFocused: true } };
vi.stubGlobal('quenbyHost', { state, boot: { platform: 'linux' } });
const { Actions } = await import('../flux/actions');
const { begin } = await import('./typed-ahead');
const { giveToOtherWindow, endForOtherWindows, handOverTypedText } =
  await import('./typed-for-other-window');

const handed: unknown[] = [];
Actions.handOverTypedText.listen((...given) => handed.push(given));
handOverTypedText();

/** Begins a message for another window. */
function write(headerMessageId: string, text: string, keep = vi.fn(async () => {})) {
  begin(keep);
  const field = document.activeElement as HTMLTextAreaElement;
  giveToOtherWindow(headerMessageId, keep);
  field.value = text;
  return { field, keep };
}

it('keeps the keys of a window until another one has them, however late that comes', () => {
  vi.useFakeTimers();
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const { field, keep } = write('trees', 'Hello ');
  vi.advanceTimersByTime(3_600_000);
  Actions.askForTypedText('trees');
  field.value += 'Ben';
  expect(handed).toEqual([]);
  hasFocus.mockReturnValue(false);
  field.dispatchEvent(new FocusEvent('blur'));
  expect(handed.splice(0)).toEqual([['trees', { text: 'Hello Ben', isToBeSent: false }]]);
  Actions.askForTypedText('trees');
  expect(handed).toEqual([]);
  expect(keep).not.toHaveBeenCalled();
  vi.useRealTimers();
});

it('keeps what was begun for several windows apart, also when none of them comes', async () => {
  const trees = write('trees', 'Oaks');
  const lunch = write('lunch', 'Soup');
  Actions.askForTypedText('trees');
  expect(handed.splice(0)).toEqual([['trees', { text: 'Oaks', isToBeSent: false }]]);
  await endForOtherWindows();
  expect(lunch.keep.mock.calls).toEqual([[{ text: 'Soup', isToBeSent: false }]]);
  expect(trees.keep).not.toHaveBeenCalled();
  expect(document.querySelector('textarea')).toBeNull();
});
