// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../../testing/render';
import { useRecording } from './use-recording';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../../src/keymaps/latin-character')),
  Platform: { hasMacKeys: () => false },
}));

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('AppEnv', {
    keymaps: { suspendAllKeymaps: () => {}, resumeAllKeymaps: () => {} },
  });
});
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
});

it('tells of a keystroke once, also when that takes the focus away before anything is drawn anew', () => {
  const keystrokes: string[] = [];
  function Recorder() {
    const { begin, end, hear } = useRecording(keystroke => {
      keystrokes.push(keystroke);
      document.querySelector('button')!.blur();
    });
    return <button onClick={begin} onKeyDown={hear} onBlur={end} />;
  }
  render(<Recorder />);
  const button = document.querySelector('button')!;
  button.focus();
  act(() => button.click());
  for (const key of ['g', 'i']) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true });
    act(() => void button.dispatchEvent(event));
  }
  act(() => void vi.advanceTimersByTime(1));
  expect(keystrokes).toEqual(['g i']);
});
