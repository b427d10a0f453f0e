import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { openPageModule, type PageModule } from '../../../../testing/page-module';
import type * as Tested from './uneditable-html';

declare const tested: typeof Tested;

const AWAY = 'https://stranger.example/p';

let opened: PageModule;
const asked: string[] = [];

beforeAll(async () => {
  opened = await openPageModule('app/src/components/composer-editor/uneditable-html.ts');
  await opened.page.route('**', route => {
    asked.push(route.request().url());
    return route.abort();
  });
});
afterAll(() => opened?.close());

let drawn = 0;

/** Resolves with how often the stranger was asked, once the page has asked for a picture behind it all. */
const draw = async (html: string, isQuoted: boolean) => {
  asked.length = 0;
  const last = `https://own.example/${drawn++}`;
  // The browser asks only once for what it has seen in a style sheet.
  const fresh = html.replaceAll(AWAY, `${AWAY}${drawn}`);
  await opened.page.evaluate(
    ([text, quoted, end]) => {
      const shown = quoted ? tested.withoutRemoteContent(text) : text;
      document.body.innerHTML = `${shown}<p style="background: url(${end})">.</p>`;
    },
    [fresh, isQuoted, last] as const,
  );
  await vi.waitFor(() => expect(asked).toContain(last), 10_000);
  return asked.filter(address => address.startsWith(AWAY)).length;
};

it.each([
  `<img src="${AWAY}">`,
  `<img srcset="cid:x 2x, ${AWAY} 1x">`,
  `<table background="${AWAY}"><tr><td>a</table>`,
  `<p style="background: red url(${AWAY})">a</p>`,
  `<ul><li style="list-style-image: image-set('${AWAY}' 1x)">a</ul>`,
  `<p style="background: var(--a,url(${AWAY}))">a</p>`,
  `<p style="--b: u\\72l(${AWAY}); background: var(--b)">a</p>`,
  `<p style="background: url(${AWAY}) env(nothing, red)">a</p>`,
  `<p style="background: url(${AWAY}) attr(lang type(<color>), red)">a</p>`,
  `<p>a</p><style>@media all { p { background: url(${AWAY}) } }</style>`,
])('asks for nothing that %j would load', async html => {
  expect(await draw(html, false)).toBeGreaterThan(0);
  expect(await draw(html, true)).toBe(0);
});

it('keeps the look of the rest', async () => {
  const html = `<td style="padding: 4px; background: url(${AWAY})" bgcolor="red">`;
  await draw(`<table><tbody><tr>${html}a</td></tr></tbody></table>`, true);
  const cell = opened.page.locator('td');
  expect(await cell.getAttribute('style')).toMatch(/padding: 4px/);
  expect(await cell.getAttribute('bgcolor')).toBe('red');
});
