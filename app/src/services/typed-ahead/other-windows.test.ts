// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';

const state = { window: { isFocused: true } };
vi.stubGlobal('quenbyHost', { state, boot: { platform: 'linux' } });
/** What this window tells the others, and how it hears them. */
const told: unknown[] = [];
let hear: (data: unknown) => void;
vi.stubGlobal(
  'BroadcastChannel',
  class {
    postMessage = (data: unknown) => told.push(data);
    addEventListener(_type: 'message', listener: (event: { data: unknown }) => void) {
      hear = data => listener({ data });
    }
  },
);
const keepTyped = vi.fn(async () => {});
vi.mock('./keep-typed', () => ({ keepTyped }));
const { begin, end, goOnFromOthers, offer, placeOf, take } = await import('./typed-ahead');

beforeEach(() => {
  told.length = 0;
  keepTyped.mockClear();
});

const typed = (...parts: unknown[]) => ({ parts, isToBeSent: false });
const ask = (headerMessageId: string) => hear({ headerMessageId, is: 'wish' });
const field = () => document.activeElement as HTMLTextAreaElement;

/** Begins a message for another window. */
function write(headerMessageId: string, words: string) {
  begin().giveTo(headerMessageId, 'other window');
  field().value = words;
  expect(offer(headerMessageId)).toBe(true);
  told.length = 0;
}

it('keeps the keys of a window until another one has them, however late that comes', () => {
  vi.useFakeTimers();
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  write('trees', 'Hello ');
  vi.advanceTimersByTime(3_600_000);
  ask('trees');
  field().value += 'Ben';
  expect(told).toEqual([]);
  hasFocus.mockReturnValue(false);
  field().dispatchEvent(new FocusEvent('blur'));
  expect(told.splice(0)).toEqual([{ headerMessageId: 'trees', is: typed('Hello Ben') }]);
  ask('trees');
  expect([told, offer('trees')]).toEqual([[], false]);
  expect(keepTyped).not.toHaveBeenCalled();
  vi.useRealTimers();
});

it('keeps what was begun for several windows apart, also when none of them comes', async () => {
  write('trees', 'Oaks');
  write('lunch', 'Soup');
  ask('trees');
  expect(told.splice(0)).toEqual([{ headerMessageId: 'trees', is: typed('Oaks') }]);
  await end();
  expect(keepTyped.mock.calls).toEqual([[typed('Soup'), 'lunch']]);
  expect(document.activeElement).toBe(document.body);
});

it('lets a composer window go on where another one had the keys, with all that was pasted', () => {
  const stop = goOnFromOthers('trees', true);
  expect(told).toEqual([{ headerMessageId: 'trees', is: 'wish' }]);
  field().value = 'Ben';
  expect(placeOf('trees')).toBe('on its way');
  const picture = { texts: {}, files: [new File(['x'], 'oak.png')] };
  hear({ headerMessageId: 'lunch', is: typed('Soup') });
  hear({ headerMessageId: 'trees', is: typed('Hello ', picture, ' ') });
  expect(take('trees')).toEqual(typed('Hello ', picture, ' Ben'));
  stop();
});

it('leaves the keys to the next message when the text of the one before comes late', () => {
  const stop = goOnFromOthers('trees', true);
  write('lunch', 'So');
  hear({ headerMessageId: 'trees', is: typed('Oaks') });
  field().value += 'up';
  expect(keepTyped.mock.calls).toEqual([[typed('Oaks'), 'trees']]);
  expect(take('lunch')).toBeNull();
  ask('lunch');
  expect(told).toEqual([{ headerMessageId: 'lunch', is: typed('Soup') }]);
  stop();
});

it('keeps what was typed for a message that could not be begun', async () => {
  write('trees', 'Oaks');
  hear({ headerMessageId: 'trees', is: 'refusal' });
  expect(keepTyped.mock.calls).toEqual([[typed('Oaks'), 'trees']]);
  expect(document.activeElement).toBe(document.body);
});

it('leaves an input method its word when the text from the other window comes', () => {
  vi.useFakeTimers();
  const stop = goOnFromOthers('trees', true);
  field().dispatchEvent(new CompositionEvent('compositionstart'));
  field().value = 'か';
  hear({ headerMessageId: 'trees', is: typed('し') });
  expect([field().value, placeOf('trees')]).toEqual(['か', 'on its way']);
  field().value = 'かし';
  field().dispatchEvent(new CompositionEvent('compositionend'));
  vi.advanceTimersByTime(0);
  expect(take('trees')).toEqual(typed('しかし'));
  stop();
  vi.useRealTimers();
});

it('keeps no window open for a text that nobody waits for any more', async () => {
  const stop = goOnFromOthers('trees', true);
  const arrival = end();
  stop();
  await arrival;
  expect(end()).toBeUndefined();
});
