/*
 * Drives the plain text editor in a real browser page and compares its text and caret as one
 * string. The cases share one page, so each begins with `open`, which puts a new text into the
 * editor, and takes the focus through the handle before keys are sent. `state` reads the text area
 * itself rather than the value that the owner holds, so wrapping and caret moves show as the
 * person would see them.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as EditorPage from '../../../../testing/pages/editor';

/** What the page's script offers there. */
declare const tested: typeof EditorPage;

let module: PageModule;
let page: Page;
beforeAll(async () => {
  module = await openPageModule('testing/pages/editor.tsx');
  ({ page } = module);
});
afterAll(() => module.close());

async function open(text: string) {
  await page.evaluate(each => tested.showPlaintext(each), text);
  await page.waitForSelector('textarea');
}

/** The text with a bar where the caret is. */
const state = () =>
  page.evaluate(() => {
    const { value, selectionStart } = document.querySelector('textarea')!;
    return `${value.slice(0, selectionStart)}|${value.slice(selectionStart)}`;
  });

// The second text has `On Monday` in the reply itself, which must not pass for the line that
// introduces the quote.
it.each([
  ['Thanks\n\nOn Monday, Ann wrote:\n> a', 'Thanks|\n\nOn Monday, Ann wrote:\n> a'],
  ['Yes. On Monday\n\nOn May 1, Ann wrote:\n> a', 'Yes. On Monday|\n\nOn May 1, Ann wrote:\n> a'],
  ['\n\n> a', '|\n\n> a'],
  ['a\n------- Forwarded', 'a|\n------- Forwarded'],
  ['no quote', 'no quote|'],
])('puts the caret in %j above the quote', async (text, shown) => {
  await open(text);
  await page.evaluate(() => tested.shown.handle!.focusEndReplyText());
  expect(await state()).toBe(shown);
});

it('keeps the caret while the person is in another program', async () => {
  await open('');
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  await page.keyboard.type('Yes,\nOn Monday');
  // Events sent by hand leave the text area as the active element, as a change of window does, and
  // that is how the editor tells the two kinds of leaving apart.
  await page.evaluate(() => {
    for (const type of ['focusout', 'focusin']) {
      document.activeElement!.dispatchEvent(new FocusEvent(type, { bubbles: true }));
    }
  });
  expect(await state()).toBe('Yes,\nOn Monday|');
});

// The caret starts behind `Yes`, at 3. A comma after the word moves it to 4, and `Hello!` with its
// newline in front moves it by 7 to 10.
it.each([
  ['Yes,\n\n> a', 'Yes,|\n\n> a'],
  ['Hello!\nYes\n\n> a', 'Hello!\nYes|\n\n> a'],
  ['No', 'No|'],
])('leaves the caret in its place when another device has written %j', async (text, shown) => {
  await open('Yes\n\n> a');
  await page.evaluate(() => tested.shown.handle!.focusEndReplyText());
  await page.evaluate(each => tested.shown.replaceText!(each), text);
  await page.waitForFunction(each => document.querySelector('textarea')!.value === each, text);
  expect(await state()).toBe(shown);
});

it('wraps what is typed, and grows with it', async () => {
  await open('');
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  const height = () => page.evaluate(() => document.querySelector('textarea')!.offsetHeight);
  const before = await height();
  const word = 'abcdefgh ';
  await page.keyboard.press('Control+End');
  await page.keyboard.type(word.repeat(24).trim());
  // Eight words of nine characters make 71 once the last space is trimmed. A ninth word would make
  // 80, so the 24 words fill three lines.
  const line = `${word.repeat(8).trim()}\n`;
  expect((await state()).replaceAll('\u200b', '')).toBe(`${line}${line}${word.repeat(8).trim()}|`);
  expect(await height()).toBeGreaterThan(before);
});

it.each([
  ['a\n> b', 'a\n|'],
  ['a > b', 'a > |'], // somebody's own sign
])('removes the marks of %j with the last letter of their line', async (text, left) => {
  await open(text);
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  await page.keyboard.press('Control+End');
  // The key press deletes `b`, and its release takes the marks `> ` if they begin the line. In the
  // second text they do not, so they stay.
  await page.keyboard.press('Backspace');
  expect(await state()).toBe(left);
});

const run = (command: string) => page.evaluate(name => tested.runCommand(name), command);

it('takes back what was typed, also when lines have been wrapped since', async () => {
  await open('');
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  const line = 'x'.repeat(70);
  await page.keyboard.type(line);
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Backspace');
  await page.keyboard.type(`${line} ab`);
  // The first step back empties the field again, the second brings back what was deleted. Wrapping
  // must not count as a step of its own.
  await run('core:undo');
  await run('core:undo');
  expect(await state()).toBe(`${line}|`);
  await run('core:redo');
  await run('core:redo');
  expect(await state()).toBe(`${line}\n\u200bab|`);
});

it('writes the word of an input method once, also where a line is wrapped', async () => {
  await open('x'.repeat(70));
  await page.evaluate(() => tested.shown.handle!.focusEndAbsolute());
  await page.keyboard.type(' ');
  const input = await page.context().newCDPSession(page);
  // Each composition replaces the one before, so text that was changed in between could show up
  // twice.
  for (const text of ['ㅎ', '하', '한']) {
    const end = { selectionStart: text.length, selectionEnd: text.length };
    await input.send('Input.imeSetComposition', { text, ...end });
  }
  await input.send('Input.insertText', { text: '한국' });
  expect(await state()).toBe(`${'x'.repeat(70)}\n\u200b한국|`);
});
