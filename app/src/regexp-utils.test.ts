import { describe, expect, it } from 'vitest';
import { RegExpUtils } from './regexp-utils';

describe('RegExpUtils.emailRegex', () => {
  it.each([
    [
      'Ann Lee <ann.lee+news@mail.example.org>, bob@example.com.',
      ['ann.lee+news@mail.example.org', 'bob@example.com'],
    ],
    ['jürgen@müller.example', ['jürgen@müller.example']],
    ['ann@example.c', []], // a top-level domain has two letters at least
    ['ann@localhost', []],
  ])('finds in %j: %j', (text, addresses) => {
    expect(text.match(RegExpUtils.emailRegex()) ?? []).toEqual(addresses);
  });

  it('can ask for a blank before the address and the end of the text behind it', () => {
    const first = (text: string) =>
      RegExpUtils.emailRegex({ requireStartOrWhitespace: true, matchTailOfString: true }).exec(
        text,
      )?.[1];
    expect(first('to ann@example.org')).toBe('ann@example.org');
    expect(first('to,ann@example.org')).toBeUndefined();
    expect(first('ann@example.org is here')).toBeUndefined();
  });

  it('starts each search at the beginning of the text', () => {
    expect(RegExpUtils.emailRegex().test('ann@example.org')).toBe(true);
    expect(RegExpUtils.emailRegex().test('ann@example.org')).toBe(true);
  });
});
