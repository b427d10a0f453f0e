// @vitest-environment jsdom
import { act, createRef } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { ScrollPosition, ScrollRegion, type TargetRect } from './scroll-region';
import { handleGeometry } from './scrollbar-geometry';

// The region and its scroll bar each create a `ResizeObserver` on mounting, so there must be one;
// this one reports nothing. Only animation frames are faked, and the timer that ends scrolling
// still runs on the real clock.
beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  vi.useFakeTimers({ toFake: ['requestAnimationFrame'] });
});
afterEach(() => {
  removeRendered();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/** 500 pixels high, 100 pixels below the edge of the window, and scrolled down by 1000. */
function scrolledRegion(): ScrollRegion {
  const ref = createRef<ScrollRegion>();
  render(<ScrollRegion ref={ref} />);
  const view = { top: 100, height: 500, left: 0, right: 300 } as DOMRect;
  // The test environment does no layout, so the view's place in the window has to be given.
  ref.current!.viewportEl!.getBoundingClientRect = () => view;
  ref.current!.scrollTop = 1000;
  return ref.current!;
}

/**
 * Enough for several frames. A settling request needs two at least: one to measure the height and
 * one to find it unchanged.
 */
const nextFrames = () => vi.advanceTimersByTime(100);

// A window top of 300 is 300 - 100 + 1000 = 1200 in the content. A row 40 high then ends at 1240,
// which gives 1240 - 500 = 740 for `Bottom` and 1200 - 230 = 970 for `Center`. At 590 the row ends
// at 1530, 30 below the view's end at 1500, so `Visible` moves by 30.
it.each<[keyof typeof ScrollPosition, string, Partial<TargetRect>, number]>([
  ['Top', 'a row', { top: 300 }, 1200],
  ['Bottom', 'a row', { top: 300 }, 740],
  ['Center', 'a row', { top: 300 }, 970],
  ['Visible', 'a row in view', { top: 300 }, 1000],
  ['Visible', 'a row below', { top: 590 }, 1030],
  ['Visible', 'a row above', { top: 70 }, 970],
  ['Visible', 'something higher than the view', { top: 90, height: 700 }, 1190],
  ['CenterIfInvisible', 'a row partly in view', { top: 590 }, 1000],
  ['CenterIfInvisible', 'a row out of view', { top: 900 }, 1570],
])('brings to "%s" %s', (position, _name, rect, expected) => {
  const region = scrolledRegion();
  region.scrollToRect({ height: 40, ...rect } as TargetRect, { position });
  nextFrames();
  expect(region.scrollTop).toBe(expected);
});

it.each([
  ['takes no notice of the pointer while the wheel moves it', ['wheel', 'scroll'], true],
  ['can be clicked as soon as the pointer moves', ['wheel', 'scroll', 'mousemove'], false],
  ['can be clicked when it has just moved by itself', ['scroll'], false],
])('%s', (_name, events, isPassing) => {
  const { viewportEl } = scrolledRegion();
  for (const type of events) {
    const event = new MouseEvent(type, { bubbles: true });
    // The region ignores a `mousemove` without any movement, so the event has to carry some.
    Object.defineProperty(event, 'movementX', { value: 5 });
    act(() => viewportEl!.dispatchEvent(event));
  }
  expect(viewportEl!.closest('.wheeled') !== null).toBe(isPassing);
});

it('gives way to a newer request', () => {
  const region = scrolledRegion();
  const done = vi.fn();
  const options = { settle: true, position: ScrollPosition.Top, done };
  region.scrollToRect({ top: 300, height: 40 }, options);
  region.scrollToRect({ top: 200, height: 40 }, options);
  nextFrames();
  // Both requests take their numbers in the same frame, before either has settled. The first then
  // finds a newer number and reports false without scrolling; the second goes to 200 - 100 + 1000
  // = 1100.
  expect(done.mock.calls).toEqual([[false], [true]]);
  expect(region.scrollTop).toBe(1100);
});

// In the first case the handle is 494 / 5000 * 494 = 48.8072 high. Half of the 4500 scrollable
// pixels are behind it, so it stands at half of the remaining 445.1928, rounded down to 222. In
// the second the share would be about 12, and the minimum of 40 applies.
it.each([
  ['in proportion to the content', 5000, 2250, { height: 48.8072, top: 222 }],
  ['large enough to be hit', 20_000, 19_500, { height: 40, top: 454 }],
  ['at the top when all is in view', 400, 0, { height: 400, top: 0 }],
  ['not at all without content', 0, 0, { height: 0, top: 0 }],
])('shows the handle %s', (_name, totalHeight, viewportScrollTop, { height, top }) => {
  const shown = handleGeometry({ totalHeight, viewportHeight: 500, viewportScrollTop }, 494);
  expect(shown.height).toBeCloseTo(height);
  expect(shown.top).toBe(top);
});
