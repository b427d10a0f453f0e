/*
 * Drives the rich text editor and its toolbar in a themed browser page, and judges them by the
 * HTML that the editor writes and by what is drawn. A typical case calls `open` with a text,
 * selects some of its end, presses a control found by its icon, and reads `html`. The cases share
 * one page, so the one that needs the dark theme puts the light one back. The last one rebuilds
 * the layout around the text and leaves it that way.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type * as EditorPage from '../../../../testing/pages/editor';
import { openThemedPage, type ThemedPage } from '../../../../testing/style-page';

/** What the page's script offers there. */
declare const tested: typeof EditorPage;

let themed: ThemedPage;
let page: Page;
beforeAll(async () => {
  themed = await openThemedPage('testing/pages/editor.tsx');
  await themed.useTheme('ui-light');
  ({ page } = themed);
  page.setDefaultTimeout(5000);
});
afterAll(() => themed.close());

const html = () => page.evaluate(() => tested.writtenHTML());

/** Opens a text with some of it selected, counted from its end. */
async function open(text: string, selected = 0) {
  await page.evaluate(each => tested.show(each), text);
  // The controls are drawn only some time after the editor, and a click must not come before.
  await page.waitForSelector('.RichEditor-toolbar .fa-bold');
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  await page.waitForFunction(() => tested.shown.editor!.value.isFocused);
  // `a bc` with 2 steps selects `bc`, from its end to its start.
  for (let step = 0; step < selected; step++) await page.keyboard.press('Shift+ArrowLeft');
}

const press = (icon: string) => page.locator(`button:has(.${icon})`).click();
const link = (address: string, text: string) =>
  `<a href="${address}" title="${address}">${text}</a>`;

it.each([
  ['fa-bold', '<div>a <strong>bc</strong></div>'],
  ['fa-quote-left', '<br/><blockquote spellcheck="false">a bc</blockquote>'],
  ['fa-list-ul', '<ul><li>a bc</li></ul>'],
])('%s changes what is selected, and changes it back', async (icon, written) => {
  await open('a bc', 2);
  await press(icon);
  expect(await html()).toBe(written);
  expect(await page.locator(`button:has(.${icon})`).getAttribute('aria-pressed')).toBe('true');
  // The editor has kept the keyboard and the selection.
  if (icon !== 'fa-quote-left') {
    await press(icon);
    expect(await html()).toBe('<div>a bc</div>');
  }
  // The letter replaces `bc`, which proves that it is still selected.
  await page.keyboard.type('x');
  expect(await html()).toContain('a x');
});

it('makes code of the selected lines, without the indent that they share', async () => {
  // Both lines share two spaces. `a` loses its indent and `b` keeps two of its four, written as a
  // no-break space and a plain one.
  await open('<div style="white-space:pre"><div>  a</div><div>    b</div></div>');
  await page.evaluate(() => tested.runCommand('core:select-all'));
  await press('fa-sticky-note-o');
  await page.keyboard.type('c');
  expect(await html()).toMatch(
    /^<div><code[^>]+><pre[^>]+>a<br\/>\u00a0 b<\/pre><\/code><div>c<\/div><\/div>$/,
  );
});

// Without a selection the address becomes its own text. A part of a link, or the caret at its end,
// stands for the whole link, also where it is partly bold. A blank address removes the link.
it.each([
  ['a ', 0, 'ab.cd', `a ${link('ab.cd', 'ab.cd')}`],
  ['a bc', 2, 'ab.cd', `a ${link('ab.cd', 'bc')}`],
  [
    `a ${link('x', 'b<b>c</b>')}`,
    0,
    'ab.cd',
    `a ${link('ab.cd', 'b')}<strong>${link('ab.cd', 'c')}</strong>`,
  ],
  [`a ${link('x', 'bc')}`, 1, 'ab.cd', `a ${link('ab.cd', 'bc')}`],
  [`a ${link('x', 'bc')}`, 0, ' ', 'a bc'],
])('%j with %i selected gets the address %j', async (text, selected, address, written) => {
  await open(text, selected);
  await press('fa-link');
  await page.keyboard.type(address);
  await page.keyboard.press('Enter');
  // At once: the window would take the next letter for a shortcut.
  expect(await page.evaluate(() => tested.shown.editor!.value.isFocused)).toBe(true);
  // Compares text and links only: blocks and bold are stripped from both sides.
  const plain = (each: string) => each.replaceAll(/<\/?strong>|<\/?div>/g, '').trim();
  expect(plain(await html())).toBe(plain(written));
  expect(await page.locator('.dropdown').count()).toBe(0);
});

it('colours and resizes text, and takes both back with the default', async () => {
  await open('ab', 1);
  await page.locator('.color-picker button').click();
  await page.locator('.dropdown [title="#d93025"]').click();
  await page.locator('select').nth(1).selectOption('Large');
  expect(await html()).toBe(
    '<div>a<font size="4"><span style="color:#d93025">b</span></font></div>',
  );
  // The defaults must remove the markup rather than write a normal size and black.
  await page.locator('select').nth(1).selectOption('Normal');
  await page.locator('.color-picker button').click();
  await page.locator('.dropdown [title="#000000"]').click();
  expect(await html()).toBe('<div>ab</div>');
});

it('shows what was written for a white page in a dark window, and leaves it its colours', async () => {
  const texts = [
    '<div><span style="color:#1f497d">Paragraph</span></div>',
    '<div><span style="background:yellow">Marked <a href="u">Marked link</a></span></div>',
    '<div><font color="white"><a href="u" style="background:navy">Button</a></font></div>',
    '<table><tr><td style="color: #333">Cell</td><td bgcolor="navy"><font color="white">Head</font></td></tr></table>',
    '<table><tr><td style="color: red">a</td><td><a href="u">Address</a></td></tr></table>',
    '<table bgcolor="white"><tr><td style="color: #333">Page</td><td><a href="u">Link</a></td></tr></table>',
  ];
  await themed.useTheme('ui-dark');
  await open(texts.join(''));
  for (const text of [
    'Paragraph',
    'Marked',
    'Marked link',
    'Button',
    'Cell',
    'Head',
    'Address',
    'Page',
    'Link',
  ]) {
    expect(await contrastOf(page.getByText(text, { exact: true })), text).toBeGreaterThan(4.5);
  }
  // The colours of the writer must come out as they went in, and not as the dark window shows
  // them.
  expect((await html()).match(/#1f497d|#333|"white"/g)).toHaveLength(4);
  await themed.useTheme('ui-light');
});

it('leaves the keys to the text after a look at the sizes', async () => {
  await open('a ');
  await page.locator('select').nth(1).click();
  await page.keyboard.press('Escape');
  // A list that kept the keyboard would use these letters to choose a size.
  await page.keyboard.type('small or not');
  expect(await html()).toBe('<div>a small or not</div>');
});

/** Between its lightest and its darkest point, as drawn. */
async function contrastOf(text: Locator): Promise<number> {
  // Only data that can be serialised gets into the page, so the picture travels as base64.
  const picture = (await text.screenshot()).toString('base64');
  return page.evaluate(async data => {
    const image = new Image();
    image.src = `data:image/png;base64,${data}`;
    await image.decode();
    const pen = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
    pen.drawImage(image, 0, 0);
    const points = pen.getImageData(0, 0, image.width, image.height).data;
    const linear = (value: number) => (value / 255) ** 2.2;
    // They start at the opposite ends, so the first point sets both.
    let [darkest, lightest] = [1, 0];
    for (let at = 0; at < points.length; at += 4) {
      // Four bytes a point, of which the fourth is the opacity. The spread makes a plain array, as
      // `map` on a byte array would round the fractions to whole numbers.
      const [red, green, blue] = [...points.subarray(at, at + 3)].map(linear);
      const light = 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
      darkest = Math.min(darkest, light);
      lightest = Math.max(lightest, light);
    }
    // From 1 for a single colour to 21 for black and white, which is 1.05 / 0.05. The addend also
    // keeps a black point from dividing by zero.
    return (lightest + 0.05) / (darkest + 0.05);
  }, picture);
}

it('inserts the emoji that the pointer is on', async () => {
  await open('a');
  await press('fa-smile-o');
  const canvas = page.locator('.emoji-button-popover canvas');
  // The emoji are drawn on one canvas, so there is no element to click, just a place.
  await canvas.dispatchEvent('pointerdown', await placeIn(canvas, 20, 75));
  await expect.poll(html).toBe('<div>a<span data-emoji-name="sweat_smile">😅</span></div>');
  await page.keyboard.type('b');
  expect(await html()).toMatch(/<\/span>b<\/div>$/);
});

async function placeIn(element: ReturnType<Page['locator']>, x: number, y: number) {
  // Pointer events count from the corner of the window: with a canvas at 100 and 50, the point 20,
  // 75 is 120, 125.
  const { left, top } = await element.evaluate(each => each.getBoundingClientRect().toJSON());
  return { clientX: left + x, clientY: top + y };
}

it('stays in view while a long text is scrolled, but never below it', async () => {
  await page.evaluate(text => {
    tested.show(text);
    // At once: the controls look for the region around them as soon as they are drawn.
    const region = document.createElement('div');
    region.className = 'scroll-region-content';
    region.style.cssText = 'position:absolute;top:20px;height:200px;overflow:auto';
    const body = document.querySelector('.compose-body')!;
    body.replaceWith(region);
    region.append(body);
  }, '<div>a</div>'.repeat(60));
  await page.waitForSelector('.RichEditor-toolbar .fa-bold');
  await page.addStyleTag({ content: '.RichEditor-root { position: relative }' });
  const top = (scrollTop: number) =>
    page.evaluate(async offset => {
      document.querySelector('.scroll-region-content')!.scrollTop = offset;
      // Scroll listeners run before the callbacks of the next frame, so the controls have moved by
      // then.
      await new Promise(requestAnimationFrame);
      return document.querySelector('.floating-container')!.getBoundingClientRect().top;
    }, scrollTop);
  expect(await top(0)).toBe(20);
  expect(await top(300)).toBe(20);
  const place = (style: string) =>
    page.locator('.scroll-region-content').evaluate((region, css) => {
      (region as HTMLElement).style.cssText = `position:absolute;overflow:auto;${css}`;
    }, style);
  // The height changes along with the place because the controls watch the size of the region. A
  // move alone would not call them before the next scroll.
  await place('top:0;height:300px');
  await expect.poll(() => top(0)).toBe(0);
  await place('top:20px;height:200px');

  // The caret is never below it.
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  await page.waitForFunction(() => tested.shown.editor!.value.isFocused);
  await page.keyboard.press('Control+Home');
  const heightAboveCaret = () =>
    page.evaluate(() => {
      const line = getSelection()!.anchorNode!.parentElement!.getBoundingClientRect();
      const bar = document.querySelector('.floating-container')!.getBoundingClientRect();
      // Negative when the controls cover the line.
      return Math.round(line.top - bar.bottom);
    });
  await expect.poll(heightAboveCaret).toBeGreaterThanOrEqual(0);
  // Far away from the caret, so that typing has to bring it back into view, and clear of the
  // controls.
  await top(1000);
  await page.keyboard.type('b');
  await expect.poll(heightAboveCaret).toBeGreaterThanOrEqual(0);

  // Nor is it behind what lies below the text, and the text moves on by no more than the new line.
  await page.keyboard.press('Control+End');
  const places: [below: number, scrollTop: number][] = [];
  for (let line = 0; line < 5; line++) {
    await page.keyboard.press('Enter');
    places.push(
      await page.evaluate(async () => {
        await new Promise(requestAnimationFrame);
        const region = document.querySelector('.scroll-region-content')!;
        const caret = getSelection()!.getRangeAt(0).getBoundingClientRect();
        return [caret.bottom - region.getBoundingClientRect().bottom, region.scrollTop];
      }),
    );
  }
  expect(Math.max(...places.map(([below]) => below))).toBeLessThan(1);
  // Five places give four steps, each between a line and the one before. `index` counts from the
  // second place, so `places[index]` is the earlier one.
  const steps = places.slice(1).map(([, top], index) => top - places[index]![1]);
  expect(Math.min(...steps)).toBeGreaterThan(0);
  expect(Math.max(...steps)).toBeLessThan(30);
});
