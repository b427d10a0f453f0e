import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';

let module: PageModule;
let page: Page;

beforeAll(async () => {
  module = await openPageModule('app/src/environment/field-menu.ts', {
    html: `<!doctype html>
      <input id="subject" value="Plans" />
      <input id="recipient" value="ann@example.net" spellcheck="false" />
      <input id="password" type="password" value="secret" />
      <input id="address" value="http://127.0.0.1" readonly />
      <p id="text" contenteditable>Hello</p>
      <p id="code" contenteditable>Hello <code spellcheck="false">world</code></p>`,
  });
  page = module.page;
  await page.evaluate(() => {
    const edits: string[] = [];
    const quenbyHost = { edit: (command: string) => edits.push(command) };
    Object.assign(window, { edits, quenbyHost });
    window.addEventListener('contextmenu', event => {
      (window as any).tested.showMenuOfField(event);
      Object.assign(window, { isLeftToChromium: !event.defaultPrevented });
      event.preventDefault();
    });
  });
});
afterAll(() => module.close());
afterEach(() => page.keyboard.press('Escape'));

const all = ['Cut', 'Copy', 'Paste', 'Paste and Match Style'];

it.each([
  ['a recipient', '#recipient', all],
  ['code in a draft', 'code', all],
  ['a password, which nobody may read', '#password', all.slice(2)],
  ['an address that is only shown', '#address', ['Copy']],
  ['a subject, whose spelling is checked', '#subject', null],
  ['a draft', '#text', null],
])('offers what can be done with %s', async (_name, field, offered) => {
  await page.locator(field).selectText();
  await page.locator(field).click({ button: 'right' });
  expect(await page.evaluate('isLeftToChromium')).toBe(offered === null);
  const rows = page.locator('.quenby-context-menu .row:not([aria-disabled])');
  expect(await rows.allInnerTexts()).toEqual(offered ?? []);
});

it('edits the field that it was opened in', async () => {
  await page.locator('#recipient').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Paste', exact: true }).click();
  expect(await page.evaluate('[edits, document.activeElement.id]')).toEqual([
    ['paste'],
    'recipient',
  ]);
});
