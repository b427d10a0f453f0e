// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { begin, contentFor, end, giveTo, take } from './typed-ahead';

it('takes all keys until the composer is there, also those of the next field', () => {
  const button = document.createElement('button');
  document.body.append(button);
  button.focus();
  const keep = vi.fn();
  begin(keep);
  const field = document.activeElement as HTMLTextAreaElement;
  expect(field.localName).toBe('textarea');
  const tab = new KeyboardEvent('keydown', { key: 'Tab', cancelable: true });
  field.dispatchEvent(tab);
  expect(tab.defaultPrevented).toBe(true);
  field.value += 'No draft comes';
  void end();
  expect(keep.mock.calls).toEqual([[{ text: '\tNo draft comes', isToBeSent: false }]]);
  expect(document.activeElement).toBe(button);
});

it('keeps the formats of what is pasted for the composer, and its text for all other places', () => {
  const texts = { 'text/plain': 'bold', 'text/html': '<b>bold</b>' };
  const clipboardData = {
    types: Object.keys(texts),
    files: [],
    getData: (type: keyof typeof texts) => texts[type],
  };
  for (const isComposerThere of [true, false]) {
    const keep = vi.fn();
    begin(keep);
    giveTo('draft', keep);
    const field = document.activeElement as HTMLTextAreaElement;
    field.value = 'a ';
    field.setSelectionRange(2, 2);
    const event = Object.assign(new Event('paste', { cancelable: true }), { clipboardData });
    field.dispatchEvent(event);
    field.value += ' b';
    if (isComposerThere) {
      const { text, pasted } = take('draft');
      expect(contentFor(text[2]!, pasted)).toEqual({ texts, files: [] });
    } else {
      void end();
      expect(keep.mock.calls).toEqual([[{ text: 'a bold b', isToBeSent: false }]]);
    }
  }
});

it('waits for whoever goes on typing, and loses nothing when no composer comes', () => {
  vi.useFakeTimers();
  const keep = vi.fn();
  begin(async () => {});
  const field = document.activeElement as HTMLTextAreaElement;
  const typeOn = (text: string) => {
    field.value += text;
    field.dispatchEvent(new InputEvent('input'));
  };
  typeOn('The text of the message ');
  vi.advanceTimersByTime(15_000);
  giveTo('draft', keep);
  for (const word of ['takes ', 'its ', 'time']) {
    vi.advanceTimersByTime(9000);
    typeOn(word);
  }
  expect(document.activeElement).toBe(field);
  expect(keep).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10_000);
  expect(keep.mock.calls).toEqual([
    [{ text: 'The text of the message takes its time', isToBeSent: false }],
  ]);
  expect(field.isConnected).toBe(false);
  vi.useRealTimers();
});
