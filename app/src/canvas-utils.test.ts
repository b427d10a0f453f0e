import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../testing/page-module';
import type * as Tested from './canvas-utils';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/src/canvas-utils.ts', { pixelRatio: 2 });
});
afterAll(() => opened?.close());

describe('CanvasUtils', () => {
  it('draws for a drag at the resolution of the display, out of sight', async () => {
    const surface = await opened.page.evaluate(() => {
      const canvas = tested.CanvasUtils.canvasForDragging('threads', 1);
      const { width, height, right } = canvas.getBoundingClientRect();
      return { pixels: [canvas.width, canvas.height], shown: [width, height], right };
    });
    expect(surface).toEqual({ pixels: [116, 110], shown: [58, 55], right: 0 });
  });

  it.each([
    [1, { isStack: false, badgeWidth: 16 }],
    [9, { isStack: true, badgeWidth: 16 }],
    [10, { isStack: true, badgeWidth: 20 }],
    [99, { isStack: true, badgeWidth: 20 }],
    [100, { isStack: true, badgeWidth: 25 }],
  ])('shows %i dragged contacts as %j', async (count, expected) => {
    const drawn = await opened.page.evaluate(dragged => {
      const context = tested.CanvasUtils.canvasForDragging('contacts', dragged).getContext('2d')!;
      const pixel = (x: number) => context.getImageData(x * 2, 4, 1, 1).data;
      const isBadge = (x: number) => pixel(x)[3]! > 200 && pixel(x)[0]! < 100; // cards are white
      const badgeLeft = [37, 41, 45].find(isBadge)!;
      return {
        isStack: pixel(20)[3]! > 0,
        badgeWidth: { 37: 25, 41: 20, 45: 16 }[badgeLeft],
      };
    }, count);
    expect(drawn).toEqual(expected);
  });

  it('draws the rings in steps of five percent', async () => {
    const rings = await opened.page.evaluate(() =>
      [0, 40, 44, 45, 100].map(tested.CanvasUtils.dataURIForLoadedPercent),
    );
    expect(rings[0]).toMatch(/^data:image\/png;base64,/);
    expect(rings[1]).toBe(rings[2]);
    expect(new Set(rings).size).toBe(4);
  });

  it('makes room for a text beside an icon only when there is one', async () => {
    const sizes = await opened.page.evaluate(async () => {
      const icon = new Image();
      icon.src = tested.CanvasUtils.dataURIForLoadedPercent(50);
      await icon.decode();
      return ['', '12'].map(text => {
        const canvas = tested.CanvasUtils.canvasWithSystemTrayIconAndText(icon, text);
        return [canvas.width > 40, canvas.height];
      });
    });
    expect(sizes).toEqual([
      [false, 40],
      [true, 40],
    ]);
  });
});
