import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';
import type * as Tested from './sanitize-transformer';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/src/services/sanitize-transformer.ts');
});
afterAll(() => opened?.close());

const forMessage = (html: string) =>
  opened.page.evaluate(text => tested.SanitizeTransformer.run(text), html);
const forAppDocument = (html: string) =>
  opened.page.evaluate(text => tested.SanitizeTransformer.runSyncForAppDocument(text), html);

describe('SanitizeTransformer', () => {
  it.each([
    ['text <b>bold</b>', 'text <b>bold</b>'],
    ['a<!-- note --><blink>b</blink>', 'ab'],
    // For newer browsers this is neither a comment nor an element.
    ['a<?style b?><?body c?>', 'a'],
    ['a<script>alert(1)</script><iframe src="https://x.example"></iframe>', 'a'],
    [
      '<p onclick="a()" data-id="1" aria-label="b" dir="rtl">c</p>',
      '<p aria-label="b" dir="rtl">c</p>',
    ],
    ['<label for="a" htmlfor="a">b</label>', '<label htmlfor="a">b</label>'],
    ['<svg><a xlink:href="javascript:a()">b</a></svg>', ''],
    // whole documents keep their style sheets
    [
      '<html><head><style>p { color: red }</style></head><body>a</body></html>',
      '<style>p { color: red; }</style>a',
    ],
  ])('makes of %j: %j', async (html, clean) => {
    expect(await forMessage(html)).toBe(clean);
  });

  it.each([
    [
      'color: rgb(255, 255, 255); background-color: rgb(0, 0, 0); padding: 8px;',
      '<body bgcolor="000000" text="#fff">a',
    ],
    ['background-color: rgb(0, 0, 128); padding: 8px;', '<html style="background: navy"><body>a'],
    [
      'color: rgb(255, 255, 255); background-color: rgb(0, 0, 0); padding: 8px;',
      '<style>body.night { background: #000; color: #fff; }</style><body class="night" text="red">a',
    ],
    [
      'color: rgb(255, 255, 255); background-color: rgb(34, 34, 34); padding: 8px;',
      '<body text="white" background="https://x.example/night.png">a',
    ],
    [
      'background-color: rgb(0, 0, 51); padding: 8px;',
      '<body style="background: url(tan.png), linear-gradient(to right, #003, navy)"><p style="color: #fff">a',
    ],
    ['color: rgb(255, 255, 255);', '<body text="white"><table bgcolor="navy"><tr><td>a</table>'],
    // Nobody needs these to read the text.
    ['', '<body bgcolor="#ffffff" text="#000000">a'],
    ['', '<body style="background: #f4f4f4; color: #333">a'],
    ['', '<body background="https://x.example/clouds.png">a'],
    ['', '<style>@media print { body { background: #000; } }</style><body>a'],
    ['', '<style>@namespace s "x"; s|body { background: #000; }</style><body>a'],
    // An answer does not look like what it quotes.
    ['', '<body>a<blockquote><html style="background: #000"><body bgcolor="#000">b'],
    ['', '<body>a<blockquote><style>body { background: #000; color: #fff; }</style>b'],
  ])('gives the text its page with %j for %j', async (style, html) => {
    const [, written = ''] =
      /^<div class="message-page" style="([^"]*)">/.exec(await forMessage(html)) ?? [];
    expect(written).toBe(style);
  });

  it('gives links on a dark page their own colour, and lets nothing out of it', async () => {
    const page = (link: string) => forMessage(`<body bgcolor="#000" link="${link}">a`);
    expect(await page('yellow')).toContain('<style>a { color: rgb(255, 255, 0); }</style>a');
    expect(await page('var(--a, </style><img src=cid:a>)')).toMatch(/;">a<\/div>$/);
  });

  it.each([
    [
      '<a href="%">a</a>',
      ['https://x.example', 'mailto:a@x.example', '#top', 'page', '/page', '//x.example'],
      ['file:///etc/passwd', 'FILE:x', 'javascript:a()', 'quenby:a', 'java\tscript:a()'],
    ],
    [
      '<img src="%">',
      ['https://x.example/a.png', 'cid:a', 'data:image/png;base64,AA=='],
      ['//x.example/a.png', '/a.png', '\\\\x.example\\a', ' \n/a.png', 'file:///a.png'],
    ],
    [
      '<img srcset="%">',
      ['https://x.example/a 1x, http://x.example/b 2x'],
      ['https://x.example/a, //x.example/b 2x', 'a.png'],
    ],
    [
      '<table><tbody><tr><td background="%"></td></tr></tbody></table>',
      ['https://x.example/a.png'],
      ['/a.png'],
    ],
  ])('in %s keeps the addresses %j, not %j', async (html, kept, removed) => {
    const isKept = async (address: string) =>
      (await forMessage(html.replace('%', address))).includes('="');
    for (const address of kept) expect([address, await isKept(address)]).toEqual([address, true]);
    for (const address of removed)
      expect([address, await isKept(address)]).toEqual([address, false]);
  });

  it('loads no further style sheets', async () => {
    const html = '<style>@import "https://x.example/a.css"; b { color: red }</style>a';
    expect(await forMessage(html)).toBe('<style>b { color: red; }</style>a');
  });

  it('lets no text in a style sheet end it', async () => {
    const html = `<style>p::after { content: "\\3c/style><img src=x onerror=a()>" }</style>a`;
    const clean = await forMessage(html);
    expect(clean).toMatch(/^<style>p::after \{.*\}<\/style>a$/);
    expect(clean).not.toContain('<img');
  });

  it('lets no text in a style sheet end it that loses marks of its own', async () => {
    const marks = '\u0301'.repeat(21);
    const html = `<style>p::after { content: "${marks}<\u0301/style <>${marks}<\u0301img src=x onerror=a() <>" }</style>a`;
    expect(await forMessage(html)).not.toMatch(/<(?:\/style <|img)/);
  });

  it.each([
    ['', 'p:not(:not(i *) *) { color: red; }'],
    ['', ':is(i ~ *) ~ * { color: red; }'],
    ['', 'p:has(i) { color: red; }'],
    ['p { color: red; }', 'p { color: red; & & { & & { color: red; } } }'],
    [
      'p { @media print { color: red; } }',
      'p { @media print { color: red; columns: 2; & & { color: red; } } }',
    ],
    ['', '@scope (p) { i { color: red; } }'],
    ['@media print { i { color: red; } }', '@media print { i { columns: 2; color: red; } }'],
    ['i { color: red; }', 'i { color: red; column-count: 2; -webkit-column-width: 1px; }'],
  ])('leaves of styles that could take for ever %j', async (left, css) => {
    const clean = await forMessage(`<style>${css}</style>a`);
    expect(clean.replace(/\s+/g, ' ')).toBe(`<style>${left}</style>a`);
  });

  it.each([
    '[title="a b"]:not([title="a b"], .c, :nth-child(2n+1)) ~ p > i',
    '.columns:not(.sm\\:w-\\(1\\) , b)',
  ])('keeps the rule of %s', async selector => {
    const html = `<style>${selector} { color: red; }</style>a`;
    expect(await forMessage(html)).toContain('color: red');
  });

  const colors = (depth: number) => `${'color-mix(in srgb, '.repeat(depth)}red${')'.repeat(depth)}`;

  it.each([
    '<p style="color: rgb(1, 2, 3); width: calc((1px + 2px) * 3)">a</p>',
    `<p style="background: url(https://x.example/a?value=1&amp;style=2), url('(((((((((')">a</p>`,
    '<a href="https://x.example/?STYLE=1&amp;value=2">style = "a", value&nbsp;= 1</a>',
    '<img srcset="https://x.example/a 1x" sizes="(max-width: 600px) 1px, 2px">',
    '<p style="background: u\\72l(https://x.example/a)">a</p>',
    '<p style="/* ((((((((( */ color: red">a</p>',
    `<p style="background: url(https://x.example/it's(1).png); color: red">a</p>`,
  ])('leaves %j as it is', async html => {
    expect(await forMessage(html)).toBe(html);
  });

  it.each([
    `<p style="color: ${colors(40)}">a</p>`,
    `<p style="--a: ${'{'.repeat(200)}">a</p>`,
    `<p style="--a: ${'{/*}*/'.repeat(200)}">a</p>`,
    `<p style='--a: ${'["]"'.repeat(200)}'>a</p>`,
    `<p style="--a: u\\72l(a'); color: ${colors(40)}">a</p>`,
    `<p style="--a: url(a'); color: ${colors(40)}">a</p>`,
    `<p style="--a: b-url(a${'('.repeat(9)})">a</p>`,
    `<p style-unread="color: ${colors(40)}">a</p>`,
    '<p style="column-count: 2">a</p>',
    '<p style="c\\6f lumns: 2">a</p>',
    `<p style="background: url(&quot;\\64 ata:image/svg+xml,<svg/>&quot;)">a</p>`,
  ])('takes away the style of case %#', async html => {
    expect(await forMessage(html)).toMatch(/^<p(?: style="")?>a<\/p>$/);
  });

  it.each([
    ['<body>', `<body bgcolor="${colors(40)}" text="${colors(40)}">a`, 'a'],
    ['a colour field', `<input type="color" value="${colors(40)}">`, '<input type="color">'],
    ['a field', '<input pattern="(a|a)*b" value="aaaaaaaaaaaa">', '<input value="aaaaaaaaaaaa">'],
    ['a sheet', `<style>a { color: ${colors(40)} }</style>a`, '<style></style>a'],
    ['a selector', `<style>${'&'.repeat(40_000)} { color: red }</style>a`, '<style></style>a'],
    [
      'an address',
      '<img alt="b" src=" data:\nimage/SVG+xml,<svg/>"><p style="background: url(data:image/svg+xml,a)">a</p>',
      '<img alt="b"><p style="background: url(data:+xml,a)">a</p>',
    ],
  ])('leaves nothing in %s that would hold up the window', async (_, html, clean) => {
    expect(await forMessage(html)).toBe(clean);
  });

  it('keeps rules about elements side by side, unless there are too many of both', async () => {
    const rule = 'i ~ b { color: red; }';
    const kept = async (rules: number, elements: number) => {
      const html = `<style>${rule.repeat(rules)}</style>${'<p>a</p>'.repeat(elements)}`;
      return (await forMessage(html)).split(rule).length - 1;
    };
    expect([await kept(500, 100), await kept(500, 9000)]).toEqual([500, 2]);
  });

  const opened300 = Array.from({ length: 300 }, (_, index) => `<font color="${index}">`).join('');

  it.each([
    ['formats that each paragraph would repeat', `<p>${opened300}b</p>${'<p>c'.repeat(3000)}`],
    [
      'those, where other parsers see none',
      `<p>${opened300}<!--${'</font>'.repeat(300)}-->${'<p>c'.repeat(3000)}`,
    ],
    ['a drawing that is never closed', `<svg>${'<a>'.repeat(60_000)}${'</b>'.repeat(60_000)}`],
  ])('is done in time with %s', async (_, html) => {
    const clean = await forMessage(`a${html}`);
    expect(clean.length).toBeLessThan(html.length * 2);
    expect(clean).toMatch(/^a/);
    expect(clean).not.toContain('-plain');
  });

  it.each([
    '<p><font color="red">a</font></p><p><b style="color: blue">b</b></p>',
    // so that the parser is asked
    `${'<p><b class="a">b</b> <i>c</i></p>'.repeat(3000)}<font color="red"><p>d</p></font>`,
  ])('keeps the formats of case %#', async html => {
    expect(await forMessage(html)).toBe(html);
  });

  it('drops drawings, and no text behind them', async () => {
    const html =
      'a<svg viewBox="0 0 1 1"/>b<svg><title>c</title><path d="M0"/><style>d</style></svg>e';
    expect(await forMessage(html)).toBe('abe');
  });

  it('leaves nothing that acts or restyles in our own document', async () => {
    const html = `<style>a{}</style><title>b</title><form action="https://x.example" tabindex="1">c<button>d</button><p accesskey="e" tabindex="2">f</p></form>`;
    expect(await forAppDocument(html)).toBe('cd<p>f</p>');
  });
});
