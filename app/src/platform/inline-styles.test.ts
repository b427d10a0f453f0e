import juice from 'juice';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';
import type * as Tested from './inline-styles';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/src/platform/inline-styles.ts');
});
afterAll(() => opened?.close());

const inlined = (html: string) => opened.page.evaluate(text => tested.inlineStyles(text), html);

/** How elements look that say all of it themselves, whatever the order in which they do. */
const looks = (html: string) =>
  opened.page.evaluate(text => {
    const { body } = new DOMParser().parseFromString(text, 'text/html');
    return [...body.querySelectorAll<HTMLElement>('*')].map(element => [
      element.tagName,
      ...[...element.style]
        .map(name => `${name}: ${element.style.getPropertyValue(name)}`)
        .toSorted(),
    ]);
  }, html);

it.each([
  ['a newsletter', 'body, p, td { font: 20px Georgia; color: #fff } a { color: #ffd54a }'],
  ['the stronger rule', '#b { color: red } .a { color: green } p { color: blue }'],
  ['the later of two like ones', '.a { color: red } .c { color: green }'],
  ['a list of selectors', 'i, #b { color: red } .a { color: green }'],
  ['what is important', 'p { color: red !important } #b { color: green }'],
  ['elements within others', 'div > p a[href] { margin: 1px; margin-left: 3px }'],
  ['nothing but words of its own', 'p:hover, o\\:p, p::before { color: red }'],
])('gives elements the same look as the desktop does: %s', async (_what, rules) => {
  const html = `<style>${rules}</style><div><p class="a c" id="b">x <a href="https://a.example">y</a></p>
    <p style="color: black; margin: 0">z</p></div>`;
  const result = await inlined(html);
  expect(result).not.toContain('<style');
  expect(await looks(result)).toEqual(await looks(juice(html)));
});

it('keeps what other programs understand, and rules for small screens alone', async () => {
  const media = '@media (max-width: 400px) { p { content: "\\3c/style><img src=x>"; color: red } }';
  const result = await inlined(
    `a<style>@import "x.css"; @font-face { font-family: B } ${media}</style><p style="mso-line-height-rule:exactly">b</p>`,
  );
  expect(result).toMatch(/^a<style>@media [^<]*color: red[^<]*<\/style><p style="mso-line-height/);
});

it('takes the sheets out of hostile mail', async () => {
  const rules = Array.from({ length: 4000 }, (_, n) => `p :not(.a${n}) { color: red }`).join('');
  const html = `<style>${rules}</style><p>${'<b>x</b>'.repeat(5000)}</p>`;
  const start = performance.now();
  expect(await inlined(html)).toBe(html.slice(html.indexOf('<p>')));
  expect(performance.now() - start).toBeLessThan(10_000);
});
