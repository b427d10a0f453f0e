import { expect, it, vi } from 'vitest';
import {
  TokenAndTermRegexp,
  getCurrentTokenAndTerm,
  rankOfRole,
  wrapInQuotes,
} from './search-bar-util';

vi.mock('quenby-exports', () => ({ localized: (text: string) => text }));

const NONE = { token: null, term: null, index: -1, length: 0 };

it.each([
  // The caret is at the bar.
  ['from:alice to:b|ob', { token: 'to', term: 'bob', index: 10, length: 7 }],
  ['from:|alice to:bob', { token: 'from', term: 'alice', index: 0, length: 10 }],
  ['|from:hi', { token: 'from', term: 'hi', index: 0, length: 7 }],
  ['from:hi|', { token: 'from', term: 'hi', index: 0, length: 7 }],
  ['from: Test|', { token: 'from', term: 'test', index: 0, length: 10 }],
  ['from:"John D|oe" x', { token: 'from', term: 'john doe', index: 0, length: 15 }],
  ['Fro|', { token: 'Fro', term: '', index: 0, length: 3 }],
  ['in:"my fold|', { token: 'in', term: 'my fold', index: 0, length: 11 }],
  ['a\u00a0sub:key|', { token: 'sub', term: 'key', index: 1, length: 8 }],
  ['from:test some free t|ext', NONE],
  ['to |bob', NONE],
  ['inbox|', NONE],
])('knows what is being typed in %j', (text, expected) => {
  const insertionIndex = text.indexOf('|');
  expect(getCurrentTokenAndTerm(text.replace('|', ''), insertionIndex)).toEqual(expected);
});

it.each([
  ['before:yesterday', true],
  ['AFTER:yesterday', true],
  ['has:attachment', true],
  ['this is', true], // may become "is:unread"
  ['this is it', false],
  ['just some plain text', false],
])('sees tokens in %j: %s', (text, hasToken) => {
  expect(TokenAndTermRegexp().test(text)).toBe(hasToken);
});

it('ranks folders, and quotes without leaving the quotation', () => {
  expect(['inbox', 'trash', 'drafts', '', null].map(rankOfRole)).toEqual([
    20, 14, -1000, -1000, -1000,
  ]);
  expect(wrapInQuotes('6" pipe')).toBe('"6 pipe"');
});
