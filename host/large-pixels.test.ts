/*
 * Opens a real window on a display of its own with scale 2, drags it, then changes the scale to 1.
 * Throughout, the bounds that the host reports and the sizes that the page sees must stay in
 * scaled units, not in device pixels.
 */
import { expect, it, vi } from 'vitest';
import { connectInput } from '../testing/desktop-input';
import { startDesktopScale } from '../testing/desktop-scale';
import { startDisplay } from '../testing/display';
import { startTestHost } from '../testing/test-host';

it('windows keep their sizes for the eye on a screen with small pixels', async () => {
  const display = await startDisplay();
  const scale = await startDesktopScale(display.name, 2);
  const tested = await startTestHost(display.name);
  expect(tested.host.screens[0]!.bounds).toEqual({ x: 0, y: 0, width: 640, height: 450 });

  const bounds = { x: 50, y: 40, width: 300, height: 200 };
  const { window, page } = await tested.open({ bounds, frame: false });
  window.show();
  await vi.waitFor(() => expect(window.state).toMatchObject({ bounds, isFocused: true }), 5000);
  const seen = '[innerWidth, innerHeight, devicePixelRatio, screenX, screenY]';
  const becomes = (expected: number[]) =>
    vi.waitFor(async () => expect(await page.evaluate(seen)).toEqual(expected), 5000);
  await becomes([300, 200, 2, 50, 40]);

  const input = await connectInput(display.name);
  // The pointer moves in device pixels: 100 of them are 50 units at scale 2, so x goes from 50 to
  // 100 and y from 40 to 90.
  await input.drag([400, 90], [500, 190]);
  const moved = { ...bounds, x: 100, y: 90 };
  await vi.waitFor(() => expect(window.state.bounds).toEqual(moved), 5000);

  // Another monitor is plugged in.
  await scale.change(1);
  await becomes([300, 200, 1, 100, 90]);

  input.close();
  await tested.stop();
  scale.stop();
  await display.stop();
});
