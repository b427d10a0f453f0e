// @vitest-environment jsdom
import { expect, it } from 'vitest';
import {
  convertPlaintextToHTML,
  deepenPlaintextQuote,
  SOFT_NEWLINE,
  wrapPlaintext,
  wrapPlaintextWithSelection,
} from './plaintext';

const x = (count: number) => 'x'.repeat(count);
const soft = SOFT_NEWLINE;

it.each([
  ['a\n> b\n>> c', '\n> a\n>> b\n>>> c'],
  ['', '\n> '],
  ['    a\n>  b', '\n>     a\n>>  b'],
])('quotes %j as %j', (text, quoted) => {
  expect(deepenPlaintextQuote(text)).toBe(quoted);
});

it.each([
  [`${x(70)} yyyy`, `${x(70)}${soft}yyyy`],
  [`${x(60)}\n${x(60)} ${x(20)}\nz`, `${x(60)}\n${x(60)}${soft}${x(20)}\nz`],
  // Quotes have more room: their lines may have been wrapped elsewhere.
  [`>> ${x(60)} ${x(39)} z`, `>> ${x(60)} ${x(39)}${soft}>> z`],
  // A word that fits on no line stays where it stands, in a quote too.
  [`a ${x(100)} b`, `a ${x(100)}${soft}b`],
  [`> ${x(101)} b`, `> ${x(101)}${soft}> b`],
  // In Japanese and Chinese, few words have blanks around them.
  [
    `明日は Zoom で${'会議を'.repeat(40)} Drive に\n${x(70)} yyyy`,
    `明日は Zoom で${'会議を'.repeat(40)} Drive に\n${x(70)}${soft}yyyy`,
  ],
  // What somebody has typed is not taken for the marks of a quote.
  [`${x(70)} >> a`, `${x(70)}${soft}>> a`],
  [`> ${x(99)} > b`, `> ${x(99)}${soft}> > b`],
])('wraps %j, and finds nothing to change then', (text, wrapped) => {
  expect(wrapPlaintext(text)).toBe(wrapped);
  expect(wrapPlaintext(wrapped)).toBe(wrapped);
});

it('undoes its line breaks when the text becomes shorter', () => {
  const wrapped = wrapPlaintext(`> ${x(40)} ${x(40)} ${x(40)} b`);
  expect(wrapPlaintext(wrapped.replace(x(40), 'a'))).toBe(`> a ${x(40)} ${x(40)} b`);
  expect(wrapPlaintext(`${soft}${x(40)}`)).toBe(x(40));
  expect(wrapPlaintext(`${x(70)}${soft}好`)).toBe(`${x(70)} 好`);
});

it.each([
  [`${x(70)} yyyy`, 75, 'yyyy'],
  [`${x(70)} yyyy`, 70, x(70)],
  [`a ${x(70)} yyyy z`, 77, 'yyyy'],
])('keeps the caret in %j at %i behind %j', (value, offset, word) => {
  const selected = { value, selectionStart: offset, selectionEnd: offset };
  const wrapped = wrapPlaintextWithSelection(selected);
  expect(wrapped.value.slice(0, wrapped.selectionEnd).endsWith(word)).toBe(true);
  expect(wrapped.selectionStart).toBe(wrapped.selectionEnd);
});

it('shows plain text as HTML with all its lines and spaces', () => {
  expect(convertPlaintextToHTML('a <b>\r\nc  d')).toBe(
    '<div style="white-space: pre-wrap;">a &lt;b&gt;<br>c  d</div>',
  );
});
