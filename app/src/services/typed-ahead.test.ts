// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { begin, end, giveTo } from './typed-ahead';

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
