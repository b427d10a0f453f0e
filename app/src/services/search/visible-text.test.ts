import { describe, expect, it } from 'vitest';
import { visibleText } from './visible-text';

describe('visibleText', () => {
  it.each([
    ['<p>One</p><p>two<br>lines</p>', 'One\n\ntwo\nlines'],
    ['a\r\n  b <b> c</b>&amp;&nbsp;d &lt;e&gt;', 'a b c& d <e>'],
    ['<table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table>', 'a b\nc'],
    ['<pre>a\n  b</pre>', 'a\n  b'],
    ['<style>p > a {}</style><script>if (a<b) "</p>"</script><!-- <p>no</p> -->yes', 'yes'],
    ['<title>no</title><body><a title="a>b">yes</a>', 'yes'],
    ['<div style="display: none">no<div>no</div>no</div>yes', 'yes'],
    ['<p hidden>no<p>yes', 'yes'],
    ['<img style="display:none">yes', 'yes'],
    ['1 < 2 <3 and <b', '1 < 2 <3 and'],
    ['never closed <!-- no', 'never closed'],
    [
      '<p>Yes</p><div>Ann wrote:</div><blockquote type="cite">Lunch?<blockquote class="gmail_quote">When?</blockquote></blockquote>Bye',
      'Yes\n\nAnn wrote:\n> Lunch?\n> > When?\nBye',
    ],
    ['<blockquote style="margin-left: 40px">indented</blockquote>', 'indented'],
    ['<blockquote spellcheck="false">ours</blockquote>', '> ours'],
  ])('shows of %j the text %j', (html, text) => {
    expect(visibleText(html)).toBe(text);
  });

  it('adds the addresses that only a click would show', () => {
    const html =
      '<a href="https://example.org/?a=1&amp;b=2">Our site</a>, <a href="https://example.org">example.org</a>, <a href="javascript:no()">x</a>';
    expect(visibleText(html, { showsLinks: true })).toBe(
      'Our site <https://example.org/?a=1&b=2>, example.org, x',
    );
  });

  it('shows lists and quotes of a draft to those who read only text', () => {
    const html =
      '<ol start="3"><li>a<ul><li>b<br>c</li></ul></li><li><div>d</div></li></ol>' +
      '<blockquote><ul><li><a href="https://example.org">example.org</a></li></ul><br/><div>x</div></blockquote><br/>e';
    expect(visibleText(html, { showsLinks: true, isDraft: true }).split('\n')).toEqual([
      '3. a',
      '   - b',
      '     c',
      '4. d',
      '> - example.org',
      '>',
      '> x',
      '',
      'e',
    ]);
  });

  it('keeps the cells of a row side by side, whatever lies around their text', () => {
    const cell = (text: string) => `<td>\n <p>${text}</p></td>`;
    const html = `<table><tr>${cell('a')}${cell('b')}</tr><tr>${cell('c<p>d')}${cell('e')}</tr></table><p>f`;
    expect(visibleText(html, { isDraft: true })).toBe('a b\nc\n\nd e\n\nf');
  });

  it('stops when it has enough', () => {
    expect(visibleText('<p>word '.repeat(1000), { maxLength: 10 })).toBe('word\n\nword');
  });

  // Work that grows faster than the HTML runs far beyond the time limit of a test.
  it.each(['<', '<a ', '<!--', '<style>', '<div hidden>', '<b "', '<p>', '<blockquote>x', '&'])(
    'is done in time with HTML full of %j',
    piece => {
      const html = piece.repeat(1_000_000 / piece.length);
      expect(visibleText(html).length).toBeLessThanOrEqual(html.length);
    },
  );
});
