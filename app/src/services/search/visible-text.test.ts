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

  it.each([
    [
      'the indents of code',
      '<div>def f(x):</div><div>&nbsp;&nbsp; &nbsp;if x:</div><div>&nbsp; <b>&nbsp;&nbsp;y</b></div>',
      'def f(x):\n    if x:\n    y',
    ],
    ['columns', 'Tea&nbsp;&nbsp; 10<br>Milk&nbsp; 4', 'Tea   10\nMilk  4'],
    ['no blank that only parts paragraphs', '<p>a</p><p>&nbsp;</p><p>b</p>', 'a\n\nb'],
    [
      'the cells of a row in one line, empty ones too',
      '<table><tr><td>South</td><td><br></td><td>900</td></tr><tr><td>a<br>b</td></tr></table>',
      'South 900\na\nb',
    ],
    ['powers', '10<sup>6</sup> m<sup><b>2</b></sup>, the 1<sup>st</sup> x', '10^6 m^2, the 1st x'],
    [
      'letters and numbers of lists',
      '<ol type="a"><li>x</li><li>y</li></ol><ol><li value="5">z</li><li>u</li></ol>',
      'a. x\nb. y\n5. z\n6. u',
    ],
  ])('keeps in a draft %s', (_what, html, text) => {
    expect(visibleText(html, { isDraft: true })).toBe(text);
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
