import { expect, it } from 'vitest';
import { defaultDimensions, isValidDimensions } from './window-dimensions';

it.each([
  [
    { x: 0, y: 0, width: 1920, height: 1080 },
    { x: 240, y: 90, width: 1440, height: 900 },
  ],
  [
    // To the right of a laptop, and below a panel
    { x: 1366, y: 30, width: 1280, height: 800 },
    { x: 1366, y: 30, width: 1280, height: 800 },
  ],
])('on a screen of %j a new main window stands at %j', (workArea, dimensions) => {
  expect(defaultDimensions(workArea)).toEqual(dimensions);
});

it.each([
  [{ x: -500, y: 0, width: 1000, height: 800 }, true],
  [{ x: -2000, y: 0, width: 1000, height: 800 }, false],
  [{ x: 0, y: 0, width: 0, height: 800 }, false],
  [{ x: 0, y: 0, width: 1000 }, false],
  [undefined, false],
])('%j shows a window: %j', (dimensions, isValid) => {
  expect(isValidDimensions(dimensions)).toBe(isValid);
});
