/*
 * Pins down what the patterns of `RegExpUtils` take from sample texts and what they leave.
 * Patterns that search a text are compared by their whole matches, those for tags and links by the
 * groups that callers read, and those that only judge a text by yes or no. The tests ask for a new
 * pattern before each search, because a global one remembers where it stopped.
 */
import { describe, expect, it } from 'vitest';
import { RegExpUtils } from './regexp-utils';

/**
 * `matchAll` throws for a pattern without the global flag, so this also demands that flag. Only
 * whole matches are kept, not their groups.
 */
const found = (pattern: RegExp, text: string): string[] =>
  [...text.matchAll(pattern)].map(([all]) => all);

describe('RegExpUtils', () => {
  it.each([
    [
      'Ann Lee <ann.lee+news@mail.example.org>, bob@example.com.',
      ['ann.lee+news@mail.example.org', 'bob@example.com'],
    ],
    ['jürgen@müller.example', ['jürgen@müller.example']],
    ['info@xn--80aaxitdbjk.xn--p1ai', ['info@xn--80aaxitdbjk.xn--p1ai']],
    ['info@магазин.рф, or 李@例子.中国。', ['info@магазин.рф', '李@例子.中国']],
    ['ann@example.comまで, bob@example.com으로', ['ann@example.com', 'bob@example.com']],
    ['info@موقع.مصر، وشكرا', ['info@موقع.مصر']],
    ['ann@example.c', []], // a top-level domain has two letters at least
    ['ann@localhost', []],
  ])('finds the e-mail addresses in %j: %j', (text, addresses) => {
    expect(found(RegExpUtils.emailRegex(), text)).toEqual(addresses);
  });

  it('can ask for a blank before an e-mail address and the end of the text behind it', () => {
    // Reads the first group rather than the whole match, so a blank taken in ahead of the address
    // does not matter.
    const first = (text: string) =>
      RegExpUtils.emailRegex({ requireStartOrWhitespace: true, matchTailOfString: true }).exec(
        text,
      )?.[1];
    expect(first('to ann@example.org')).toBe('ann@example.org');
    expect(first('to,ann@example.org')).toBeUndefined();
    expect(first('ann@example.org is here')).toBeUndefined();
  });

  // After a hit in these 15 characters a global pattern has a `lastIndex` of 15, and testing again
  // with the same state would fail.
  it('starts each search at the beginning of the text', () => {
    expect(RegExpUtils.emailRegex().test('ann@example.org')).toBe(true);
    expect(RegExpUtils.emailRegex().test('ann@example.org')).toBe(true);
  });

  it.each([
    ['See (example.com/a?b=c#d).', ['example.com/a?b=c#d']],
    ['at example.community, not example.news', ['example.community']], // begins with a common ending
    [
      'https://example.news/x, http://10.0.0.1:8080/y.',
      ['https://example.news/x', 'http://10.0.0.1:8080/y'],
    ],
    [
      'https://en.example.org/wiki?title=Mail_(Post)',
      ['https://en.example.org/wiki?title=Mail_(Post'],
    ],
    ['https://example.accountantsandmore/a', ['https://example.accountantsandmore/a']],
    ['http://localhost:80 x.com', []],
    ['(see https://wiki.org/Foo_(bar)).', ['https://wiki.org/Foo_(bar)']],
    ['https://shop.org/x,y!?z=1, or', ['https://shop.org/x,y!?z=1']],
    ['https://shop.org/x,https://blog.org/y!', ['https://shop.org/x', 'https://blog.org/y']],
    ['mailto:ann.lee@example.org?subject=Hi!', ['mailto:ann.lee@example.org?subject=Hi']],
  ])('finds the web addresses in %j: %j', (text, addresses) => {
    expect(found(RegExpUtils.urlRegex(), text)).toEqual(addresses);
  });

  it('can ask for a text that is nothing but a web address', () => {
    const whole = (text: string) =>
      RegExpUtils.urlRegex({ matchStartOfString: true, matchTailOfString: true }).test(text);
    expect(['example.com/a', 'see example.com', 'example.com, and'].map(whole)).toEqual([
      true,
      false,
      false,
    ]);
  });

  // Neither form includes the other: only the strict one takes "(555) 123-4567", only the
  // aggressive one takes bare digits. The latter's match can begin with the blank before the
  // number, as in " 1234567".
  it.each([
    // text, strict, aggressive
    ['555-123-4567', ['555-123-4567'], ['555-123-4567']],
    ['(555) 123-4567', ['(555) 123-4567'], []],
    ['+1 555 123 4567', ['+1 555 123 4567'], ['+1 555 123 4567']],
    ['555-123-4567 x89', ['555-123-4567 x89'], ['555-123-4567 x89']],
    ['555.123.4567', [], []],
    ['5551234567', [], ['5551234567']],
    ['12 34 56 789', [], ['12 34 56 789']],
    ['+44 20 7946 0958', [], ['+44 20 7946 0958']],
    ['Order 1234567', [], [' 1234567']],
  ])('finds the telephone numbers in %j: %j, aggressively %j', (text, strict, aggressive) => {
    expect(found(RegExpUtils.phoneRegex({ aggressive: false }), text)).toEqual(strict);
    expect(found(RegExpUtils.phoneRegex({ aggressive: true }), text)).toEqual(aggressive);
  });

  it.each([
    ['linkTagRegex', `<a class="b" href='mailto:x'>A\nB</a>`, ['mailto:x', 'A\nB']],
    ['urlLinkTagRegex', `<a href="mailto:x">A</a>`, null],
    ['urlLinkTagRegex', `<a href="http://x">A</a>`, ['http://x', 'A']],
  ] as const)('%s of %s gives %j', (name, html, parts) => {
    // Group 2 is the address and group 4 the content. Without a match `match &&` passes the null
    // on, which is what the row for "mailto:" expects.
    const match = RegExpUtils[name]().exec(html);
    expect(match && [match[2], match[4]]).toEqual(parts);
  });

  // `data-src` wins over `src`, the first signature over the second. The redirect ends before
  // "&c=d" and is still percent-encoded, so whoever uses it must decode it.
  it.each([
    ['imageTagRegex', '<img src="a.png" data-src="b.png">', 'b.png'],
    [
      'quenbySignatureRegex',
      '<signature id="a-1">x</signature>y<signature id="b"></signature>',
      'a-1',
    ],
    [
      'trackedLinkRegex',
      '"https://link.kestova.example/link/1/2?a=b&redirect=http%3A%2F%2Fx&c=d"',
      'http%3A%2F%2Fx',
    ],
    ['functionArgs', 'function ({ a, b } ) {}', '{ a, b }'],
    ['hashtagOrMentionRegex', 'to @ann-lee', '@'],
  ] as const)('%s of %j finds %j first', (name, text, group) => {
    expect(RegExpUtils[name]().exec(text)?.[1]).toBe(group);
  });

  // Accepting need not mean that the whole text fits: a domain may have a path behind it, while an
  // IP address must stand alone.
  it.each([
    ['domainRegex', ['müller.example', 'a.b-c.example/x'], ['://example.org', 'x.org']],
    ['ipAddressRegex', ['10.0.0.255'], ['10.0.0.255.1', 'at 10.0.0.1']],
    ['quenbyCommandRegex', ['open quenby:x'], ['quenby: x']],
    ['hasValidSchemeRegex', ['HTTP://x', 'web+mail:x'], ['//x', '1a:x', 'example.org/a:b']],
    ['nativeQuoteStartRegex', ['<div class="gmail_quote">'], ['<div>gmail_quote']],
  ] as const)('%s accepts %j, not %j', (name, accepted, refused) => {
    const accepts = (text: string) => RegExpUtils[name]().test(text);
    // Comparing the filtered lists, rather than counting, shows in a failure which text was judged
    // wrongly.
    expect(accepted.filter(accepts)).toEqual(accepted);
    expect(refused.filter(accepts)).toEqual([]);
  });

  it('finds punctuation, less what is left out', () => {
    expect('a-b+c^d[e]'.replace(RegExpUtils.punctuation(), '')).toBe('abcde');
    const exclude = ['.', ',', '#', '!', '$', '%', '+', '\\-'];
    // The plus sign and the hyphen are on the list and stay; the caret and the brackets are not,
    // and go.
    expect('a-b+c^d[e]'.replace(RegExpUtils.punctuation({ exclude }), '')).toBe('a-b+cde');
  });

  it('finds each emoji whole, and no digits', () => {
    // The family is three emojis with joiners, the thumb has a skin tone and the flag is two
    // letters: each must come out as one match. Unicode also counts digits and "#" as emoji
    // characters, so that property alone would find too much.
    expect(found(RegExpUtils.emojiRegex(), '1 ❤ 👩‍👩‍👧 👍🏽 🇩🇪 #')).toEqual(['❤', '👩‍👩‍👧', '👍🏽', '🇩🇪']);
  });
});
