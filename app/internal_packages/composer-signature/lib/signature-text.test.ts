// @vitest-environment jsdom
import { ComposerSupport } from 'quenby-component-kit';
import { expect, it, vi } from 'vitest';
import { applySignature, currentSignatureId, currentSignatureIdInDocument } from './signature-text';

// The module under test needs only RegExpUtils from here, so the real expressions are used without
// loading the whole of the exports.
vi.mock('quenby-exports', () => import('../../../src/regexp-utils'));
// Real modules again, put together in the shape that ComposerSupport has for the code under test.
vi.mock('quenby-component-kit', async () => ({
  ComposerSupport: {
    Conversion: await import('../../../src/components/composer-editor/conversion'),
    ...(await import('../../../src/utils/right-to-left')),
    BaseBlockPlugins: await import('../../../src/components/composer-editor/quoted-text'),
  },
}));
vi.stubGlobal('AppEnv', { themes: { getEmailTextColor: () => 'rgb(38, 36, 31)' } });

/**
 * Has tags and a line break inside, so finding it must not depend on the signature being on one
 * line.
 */
const old = '<signature id="old"><p>A</p><br>\n<div>B</div></signature>';
/**
 * In a replacement string, $& would stand for the matched text. Here it has to come out as it was
 * written.
 */
const fresh = '<signature id="sig-1">Yours, $& Ann</signature>';
/**
 * The quoted message carries a signature of its own, which must survive whatever is done to the
 * one above it.
 */
const quote = `<div class="gmail_quote_attribution">Ben:</div><blockquote class="gmail_quote">${old}</blockquote>`;

// The first five have no signature yet: a break is added unless two already end the text, so ''
// and one break each gain one, while two breaks or two empty divs gain none. In the others the new
// signature replaces the old without a further break. The last one has a signature nested in
// another, and both go together.
it.each([
  ['', `<br/>${fresh}`],
  ['<br/>', `<br/><br/>${fresh}`],
  [`Hi${quote}`, `Hi<br/>${fresh}${quote}`],
  [`<br/> <br/>${quote}`, `<br/> <br/>${fresh}${quote}`],
  ['<div>Hi</div><div></div><div></div>', `<div>Hi</div><div></div><div></div>${fresh}`],
  [`Hi<br/>${old}${quote}`, `Hi<br/>${fresh}${quote}`],
  // What was typed below the signature is now above it.
  [`Hi${old} PS${quote}`, `Hi PS${fresh}${quote}`],
  // The person has deleted the line above the quote, by which it is known.
  [`Hi${old}<blockquote>Bye ${old}</blockquote>`, `Hi<blockquote>Bye ${old}</blockquote>${fresh}`],
  [`Hi<signature id="old">A${old}B</signature>`, `Hi${fresh}`],
])('signs %j', (body, signed) => {
  expect(applySignature(body, { id: 'sig-1', body: 'Yours, $& Ann' })).toBe(signed);
});

it('has a Hebrew signature begin at the right, and takes the place of it later', () => {
  const body = '<p>דנה, Quince Ltd.</p>';
  const signed = applySignature('Hi', { id: 'he', body });
  expect(signed).toBe(`Hi<br/><signature id="he"><div dir="rtl">${body}</div></signature>`);
  // The div with the direction lies inside the signature element, so it goes when the signature
  // does. The single break stays single, since a body that was signed before gets no other.
  expect(applySignature(signed, { id: 'sig-1', body: 'Ann' })).toBe(
    'Hi<br/><signature id="sig-1">Ann</signature>',
  );
});

it('takes only the own signature away', () => {
  expect(applySignature(`Hi${old}${quote}`, null)).toBe(`Hi${quote}`);
  // Leaving the signature out works like null, and the one in the quote stays.
  expect(applySignature(`Hi${quote}`)).toBe(`Hi${quote}`);
});

it.each([
  [`Hi${old}${quote}`, 'old'],
  [`Hi${quote}`, null],
  ['<table><tr><td>Tea</td></tr></table>', null],
])('finds whose signature %j has, also after it was edited', (body, id) => {
  const { convertFromHTML, convertToHTML } = ComposerSupport.Conversion;
  const value = convertFromHTML(body);
  // The second id is read after a round trip through the editor's document, which may write the
  // HTML differently. The last check reads the same document directly, and the three have to
  // agree.
  const ids = [currentSignatureId(body), currentSignatureId(convertToHTML(value))];
  expect([...ids, currentSignatureIdInDocument(value)]).toEqual([id, id, id]);
});
