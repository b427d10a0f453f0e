/*
 * Drags with the mouse in a page that is opened once with the module loaded. The tests share the
 * listeners on its window, so only title and buttons are made anew each time. Clicks are noted in
 * the title, which the test reads at the end.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';
import type * as Tested from './slipped-press';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/src/platform/slipped-press.ts');
  await opened.page.evaluate(() => tested.clickAfterSlips(window));
});
afterAll(() => opened?.close());
beforeEach(() =>
  opened.page.evaluate(() => {
    document.title = '';
    document.body.innerHTML = `<style>* { margin: 0 } button { height: 30px }</style>
      <div draggable="true"><button>Preview</button><br><button>Save</button></div>`;
    document.body.onclick = ({ target, ctrlKey }) =>
      (document.title += `${(target as Element).textContent} ${ctrlKey}`);
  }),
);

it.each([
  ['presses what a hand slips on', 9, 'Preview true'],
  ['presses nothing when it has slipped on to the next button', 18, ''],
  ['leaves drags alone', 60, ''],
])('%s', async (_case, way, pressed) => {
  const { page } = opened;
  await page.keyboard.down('Control');
  await page.mouse.move(9, 15);
  await page.mouse.down();
  // From y = 15, 9 pixels end at 24, still inside the 30-pixel button; 18 end at 33, outside it.
  await page.mouse.move(9, 15 + way, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.up('Control');
  expect(await page.title()).toBe(pressed);
});
