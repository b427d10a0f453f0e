import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as EditorPage from '../../../../testing/pages/editor';

/** What the page's script offers there. */
declare const tested: typeof EditorPage;

let module: PageModule;
beforeAll(async () => void (module = await openPageModule('testing/pages/editor.tsx')));
afterAll(() => module.close());

const newsletters = dirname(
  createRequire(import.meta.url).resolve('foundation-emails/package.json'),
);
/** Replies as several mail programs write them. */
const replies = fileURLToPath(new URL('../../../../testing/mail-html', import.meta.url));

async function pagesIn(folder: string): Promise<string[]> {
  const files = await readdir(folder, { recursive: true });
  return files.filter(name => name.endsWith('.html')).map(name => join(folder, name));
}

it('changes no word and no line of real mail that becomes a draft, however often it is saved', async () => {
  const files = [...(await pagesIn(newsletters)), ...(await pagesIn(replies))];
  expect(files.length).toBeGreaterThan(70);
  const changed: string[] = [];
  for (const file of files) {
    const html = await readFile(file, 'utf8');
    const { before, after, later } = await module.page.evaluate(text => {
      const draft = tested.convert(text);
      return {
        before: tested.visibleLines(text),
        after: tested.visibleLines(draft),
        later: tested.visibleLines(tested.convert(tested.convert(draft))),
      };
    }, html);
    if (String(before) !== String(after) || String(after) !== String(later)) changed.push(file);
  }
  expect(changed).toEqual([]);
});

const TABLE = '<table><tr><td>iPhone 15</td><td>מלאי</td></tr></table>';

it.each([
  `<div dir="rtl"><div>שלום דנה,</div><div>Google Pixel 9 עולה 899</div><ul><li>iPhone 15 במלאי</li></ul>${TABLE}</div>`,
  `<html dir="rtl"><body><p>Wolt: ההזמנה שלך בדרך.</p>${TABLE}</body></html>`,
  '<html><style>body { direction: rtl }</style><body><p>Wolt: ההזמנה שלך בדרך.</p><p>Ann</p></body></html>',
  '<html><body dir="auto">שלום<div>Google Pixel עולה</div><div dir="ltr">Ann</div></body></html>',
  '<p>(1)</p><p>שלום</p><ol><li>Google Pixel עולה<ul><li>Ann</li></ul></li></ol>',
  '<p dir="rtl">Google עולה</p><p>Ann</p><blockquote dir="rtl"><h2>Wolt שלום</h2></blockquote>',
])('quotes each line in the direction in which it was read: %s', async letter => {
  const directions = await module.page.evaluate(html => tested.directionsOf(html), letter);
  const { reader, answer, recipient } = directions;
  expect([answer, recipient]).toEqual([reader, reader]);
});
