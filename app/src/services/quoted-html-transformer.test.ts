import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { openPageModule, type PageModule } from '../../../testing/page-module';
import type * as Tested from './quoted-html-transformer';

declare const tested: typeof Tested;

let opened: PageModule;
beforeAll(async () => {
  opened = await openPageModule('app/src/services/quoted-html-transformer.ts');
});
afterAll(() => opened?.close());

type Transformer = typeof Tested.QuotedHTMLTransformer;

const ask = <Name extends keyof Transformer>(name: Name, ...args: Parameters<Transformer[Name]>) =>
  opened.page.evaluate(
    ([name, args]) => (tested.QuotedHTMLTransformer[name as Name] as Function)(...(args as any)),
    [name, args] as const,
  );

const LINE_OF_OUTLOOK =
  '<div style="border:none;border-top:solid #E1E1E1 1.0pt;padding:3.0pt 0cm 0cm 0cm">';
const HEADER = '<div><b>From:</b> Ann<br><b>Sent:</b> Monday<br><b>To:</b> Bob<br>%</div>';

describe('QuotedHTMLTransformer', () => {
  it.each([
    ['a reply of the usual kind', 'Yes.<div class="gmail_quote">Lunch?</div>', 'Yes.'],
    [
      'two clients that mark it by class',
      'Yes.<p id="yahoo_quoted_1" class="yahoo_quoted">Lunch?</p>',
      'Yes.',
    ],
    [
      'its introduction',
      'Yes.<br>On Monday, Ann wrote:<br><blockquote>Lunch?</blockquote>',
      'Yes.',
    ],
    [
      'an introduction in several pieces',
      '<p>Yes.</p><div>On Monday, <a href="mailto:a">Ann</a> wrote:</div><blockquote>Lunch?</blockquote>',
      '<p>Yes.</p>',
    ],
    [
      'a tracking pixel behind it',
      'Yes.<blockquote>Lunch?</blockquote><img width="1" height="1">',
      'Yes.<img width="1" height="1">',
    ],
    [
      'a header written out',
      `<p>Yes.</p>${HEADER.replace('%', '<b>Subject:</b> Lunch')}<p>Lunch?</p>`,
      '<p>Yes.</p>',
    ],
    [
      'a header in German',
      `<p>Ja.</p><div>${LINE_OF_OUTLOOK}<p><b>Von:</b> Ann<br><b>An:</b> Bob<br><b>Betreff:</b> Essen</p></div></div><p>Hunger?</p>`,
      '<p>Ja.</p>',
    ],
    [
      'a header in French, from a browser',
      '<p>Oui.</p><hr><div id="divRplyFwdMsg"><b>De :</b> Ann<br><b>À :</b> Bob<br><b>Objet :</b> Repas</div><p>Faim ?</p>',
      '<p>Oui.</p>',
    ],
    [
      'a separating line',
      '<p>Yes.</p><div>-------- Original message --------</div><div>Lunch?</div>',
      '<p>Yes.</p>',
    ],
    [
      'a signature repeated below',
      'Yes.<blockquote>Lunch?<p>Ann Lee, Cook</p></blockquote><p>Ann Lee,</p><p>Cook</p>',
      'Yes.',
    ],
    ['empty lines at the end', '<p>Yes.</p><br><br><br>', '<p>Yes.</p>'],
    ['pictures that another client took out', '<img alt="Image removed by sender.">Yes.', 'Yes.'],
    [
      'a legal notice',
      '<p>Yes.</p><p>Confidentiality notice: eat after reading.</p>',
      '<p>Yes.</p>',
    ],
    [
      'the end of a mailing list',
      '<p>Yes.</p>To unsubscribe, go <a href="https://x.example">here</a>.',
      '<p>Yes.</p>',
    ],
    ['a signature', '<p>Yes.</p><div class="gmail_signature">Ann</div>', '<p>Yes.</p>'],
    [
      'a quotation in a whole document',
      '<head><style>p{}</style></head><body>Yes.<blockquote>Lunch?</blockquote></body>',
      '<head><style>p{}</style></head><body>Yes.</body>',
    ],
  ])('takes away %s', async (_case, html, rest) => {
    expect(await ask('removeQuotedHTML', html)).toBe(rest);
  });

  it.each([
    ['an answer below the quoted line', '<blockquote>Lunch?</blockquote>Yes.'],
    ['an answer in words of the question', 'Hi,<blockquote>Red or blue tiles?</blockquote>blue'],
    ['an answer that is a part of one', 'Hi,<blockquote>Did you book</blockquote><p>ok</p>'],
    ['a picture below it', 'Look:<blockquote>Lunch?</blockquote><img src="cid:a">'],
    ['a message that only quotes', '<blockquote>Lunch?</blockquote>'],
    ['a header that is none', `<p>Yes.</p>${HEADER.replace('%', '')}<p>Lunch?</p>`],
    ['a line above a sum', `<p>2 + 2</p>${LINE_OF_OUTLOOK}<b>Sum:</b> <b>4</b></div><p>Bye</p>`],
    ['another line of dashes', '<div>---- Original message ----</div><div>Lunch?</div>'],
    ['what somebody wrote: in the middle', '<p>Ann wrote: yes.</p>'],
  ])('keeps %s', async (_case, html) => {
    expect(await ask('removeQuotedHTML', html)).toBe(html);
    expect(await ask('hidesContent', html)).toBe(false);
  });

  it('keeps the whole reply when an introduction does not say when', async () => {
    const reply = '<p>On Friday I come.</p><p>I agree on that.</p>';
    const html = `${reply}<p>Ann Lee wrote:</p><blockquote>Lunch?</blockquote>`;
    expect(await ask('removeQuotedHTML', html)).toBe(reply);
    expect(await ask('removeQuotedHTML', 'I agree on that.<br>Bye<br>Ann wrote:')).toBe(
      'I agree on that.<br>Bye',
    );
  });

  it.each([
    'We meet on Monday. As Goethe wrote:',
    'On Monday we meet. As Goethe wrote:',
    'As Goethe wrote:',
    '<p>Hello,</p><p>as <b>Goethe</b> wrote:</p>',
    '<p>Hello,</p><p>we meet\non Monday. As Goethe wrote:</p>',
    '<p>Hello,</p><p>I agree with what Ann wrote:\nlunch on Friday</p>',
  ])('keeps the own words %j above a quotation', async text => {
    expect(await ask('removeQuotedHTML', `${text}<blockquote>Lunch?</blockquote>`)).toBe(text);
  });

  it.each([
    ['Yes.<blockquote>Lunch?</blockquote>', true, true],
    ['Yes.<p>This email message is secret.</p>', false, true],
    ['<blockquote>Lunch?</blockquote>', true, false],
    ['Yes.<br><br>', false, false],
  ])(
    'says of %j whether it quotes (%s) and whether anything would be hidden (%s)',
    async (html, quotes, hides) => {
      expect(await ask('hasQuotedHTML', html)).toBe(quotes);
      expect(await ask('hidesContent', html)).toBe(hides);
    },
  );

  it('can leave nothing of a message that only quotes', async () => {
    const html = 'On Monday, Ann wrote:<blockquote>Lunch?</blockquote>';
    expect(await ask('removeQuotedHTML', html)).toBe('');
    expect(
      await ask('removeQuotedHTML', '<blockquote>Lunch?</blockquote>', {
        keepIfWholeBodyIsQuote: false,
      }),
    ).toBe('');
  });

  it('leaves no empty page of a message that only has a style sheet besides', async () => {
    const html = '<style>p{}</style><blockquote>Lunch?</blockquote>';
    expect(await ask('removeQuotedHTML', html)).toBe(html);
    expect(await ask('hidesContent', html)).toBe(false);
  });

  it('puts a quotation below another text', async () => {
    const quote = '<blockquote>Lunch?</blockquote>';
    expect(await ask('appendQuotedHTML', 'No.', `Yes.${quote}`)).toBe(`No.${quote}`);
  });

  it.each([
    `a${'<div>'.repeat(400)}${'<p><b>b</b></p>'.repeat(10_000)}${'<blockquote>c'.repeat(100)}`,
    `<p>${'\u2028'.repeat(100_000)}x wrote:</p><blockquote>c</blockquote>`,
  ])('answers for a large hostile message within a moment (%#)', async html => {
    const start = Date.now();
    await ask('removeQuotedHTML', html);
    expect(Date.now() - start).toBeLessThan(2000);
  });
});
