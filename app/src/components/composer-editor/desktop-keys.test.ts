import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { connectInput, type DesktopInput } from '../../../../testing/desktop-input';
import { startDisplay, type TestDisplay } from '../../../../testing/display';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as EditorPage from '../../../../testing/pages/editor';

/** What the page's script offers there. */
declare const tested: typeof EditorPage;

let display: TestDisplay;
let keyboard: DesktopInput;
let module: PageModule;
let page: Page;
beforeAll(async () => {
  display = await startDisplay();
  [keyboard, module] = await Promise.all([
    connectInput(display.name),
    openPageModule('testing/pages/editor.tsx', { display: display.name }),
  ]);
  ({ page } = module);
});
afterAll(async () => {
  await module.close();
  keyboard.close();
  await display.stop();
});

const html = () => page.evaluate(() => tested.writtenHTML());

async function open(text: string) {
  await page.evaluate(each => tested.show(each), text);
  await page.waitForFunction(() => tested.shown.handle);
  await page.bringToFront();
  const { x, y } = await page.evaluate(() => {
    const { left, top } = document.querySelector('[data-slate-editor]')!.getBoundingClientRect();
    const frame = window.outerHeight - window.innerHeight;
    return { x: window.screenX + left + 5, y: window.screenY + frame + top + 5 };
  });
  await keyboard.click(x, y);
  await page.waitForFunction(() => tested.shown.editor!.value.isFocused);
  await keyboard.pressKeys('End');
}

it('takes every letter that a held key repeats', async () => {
  await open('a');
  await keyboard.holdKey('e', 1200);
  await expect.poll(html).toMatch(/^<div>ae{5,}<\/div>$/);
});

it('copies, cuts and pastes by way of the system', async () => {
  await open('a <b>bc</b>');
  for (const keys of ['Shift_L+Left', 'Shift_L+Left', 'Control_L+x', 'Home', 'Control_L+v']) {
    await keyboard.pressKeys(keys);
  }
  await expect.poll(html).toBe('<div><strong>bc</strong>a </div>');
  await keyboard.pressKeys('Control_L+z');
  await expect.poll(html).toBe('<div>a </div>');
});
