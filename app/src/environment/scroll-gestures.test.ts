// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { announceScrollGestures } from './scroll-gestures';

it('takes only the fingers on a touch pad for a gesture, and no wheel that turns or tilts', async () => {
  const [begun, ended] = [vi.fn(), vi.fn()];
  window.addEventListener('gesture-scroll-begin', begun);
  window.addEventListener('gesture-scroll-end', ended);
  announceScrollGestures();
  const turn = (wheelDeltaX: number, wheelDeltaY: number) =>
    window.dispatchEvent(Object.assign(new Event('wheel'), { wheelDeltaX, wheelDeltaY }));

  turn(0, -120);
  turn(-120, 0);
  turn(240, 0);
  expect(begun).not.toHaveBeenCalled();
  turn(-37, 4);
  expect(begun).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(ended).toHaveBeenCalledOnce());
});
