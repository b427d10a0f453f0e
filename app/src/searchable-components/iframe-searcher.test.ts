// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { IFrameSearcher } from './iframe-searcher';

/**
 * Without an index the matches are marked, but none is the current one.
 */
const find = (term: string | null, index: number | null = null) =>
  IFrameSearcher.highlightSearchInDocument('region', term, document.body, index);

/** With each match in brackets, after its number and a star for the current one. */
function marked(): string {
  // Works on a copy, so the marks in the page remain for the searches and the clean-up that
  // follow.
  const copy = document.body.cloneNode(true) as Element;
  for (const match of copy.querySelectorAll('search-match')) {
    const isCurrent = match.className === 'current-match';
    const number = match.getAttribute('data-render-index');
    match.replaceWith(`[${number}${isCurrent ? '*' : ''} ${match.textContent}]`);
  }
  return copy.innerHTML;
}

// Each piece of a match that crosses elements has its own mark and number: "f b" gives "f " as 0
// and "b" as 1, and only the piece with index 1 gets the star. Slashes around a term make it a
// pattern, and one that is broken or matches only empty text marks nothing.
it.each([
  ['An apple, APPLES', 'aPPle', 'An [0 apple], [1* APPLE]S'],
  ['half <b>bold</b>', 'f b', 'hal[0 f ]<b>[1* b]old</b>'],
  ['<p>end</p><p>start</p>', 'dst', '<p>en[0 d]</p><p>[1* st]art</p>'],
  ['a.c abc', 'a.c', '[0 a.c] abc'],
  ['a.c abc', '/a.c/', '[0 a.c] [1* abc]'],
  ['either/or', '/r/o/ and more', 'eithe[0 r/o]r'],
  ['/path', '/pa', '[0 /pa]th'],
  ['[x', '/[x/', '[x'],
  ['nothing', '/x*/', 'nothing'],
  ['one a two', ' a', 'one a two'],
  ['Отчёт, <b>Žlu</b>ťoučký', 'отчет', '[0 Отчёт], <b>Žlu</b>ťoučký'],
  ['Straße, <b>Žlu</b>ťoučký', 'zluť', 'Straße, <b>[0 Žlu]</b>[1* ť]oučký'],
  ['<style>p{color:red}</style>red', 'red', '<style>p{color:red}</style>[0 red]'],
])('finds in %j the term %j', (html, term, expected) => {
  document.body.innerHTML = html;
  // Earlier marks, of another term and then of the same one, must be gone before each search, or
  // they would cut up the text and upset the numbers.
  find('ol');
  find(term, 1);
  find(term, 1);
  expect(marked()).toBe(expected);
  // Without a term the marks are only removed, and the page must be exactly as it was.
  find(null);
  expect(document.body.innerHTML).toBe(html);
});

it('moves on to another match', () => {
  document.body.innerHTML = 'one one one';
  find('one', 0);
  IFrameSearcher.moveCurrentMatch(document.body, 2);
  expect(marked()).toBe('[0 one] [1 one] [2* one]');
  // No mark has the number "null", so the old one loses its class and no other gets it.
  IFrameSearcher.moveCurrentMatch(document.body, null);
  expect(marked()).toBe('[0 one] [1 one] [2 one]');
});
