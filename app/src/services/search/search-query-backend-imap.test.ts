/*
 * Parses queries and checks what the IMAP search makes of them: the criteria for one folder and
 * the folders to ask. The first table holds queries that work, with both results side by side, and
 * the second holds queries that both functions refuse.
 */
import { expect, it } from 'vitest';
import { IMAPSearchQueryBackend } from './search-query-backend-imap';
import { SearchQueryParser } from './search-query-parser';

/**
 * They can be taken off the class because neither uses "this".
 */
const { compile, folderNamesForQuery } = IMAPSearchQueryBackend;
/**
 * The folder is "inbox" unless a test says otherwise, which is why in:inbox gives ALL and in:INBOX
 * gives !ALL.
 */
const compiled = (query: string, name = 'inbox') =>
  compile(SearchQueryParser.parse(query), { name });
const foldersOf = (query: string) => folderNamesForQuery(SearchQueryParser.parse(query));

it.each([
  ['from:bob is:unread', [['FROM', 'bob'], 'UNSEEN'], 'all'],
  [
    'to:"Ann Lee" subject:lunch',
    [
      ['TO', 'Ann Lee'],
      ['SUBJECT', 'lunch'],
    ],
    'all',
  ],
  [
    'a b c',
    [
      ['TEXT', 'a'],
      ['TEXT', 'b'],
      ['TEXT', 'c'],
    ],
    'all',
  ],
  [
    'a (b c)',
    [
      ['TEXT', 'a'],
      ['TEXT', 'b'],
      ['TEXT', 'c'],
    ],
    'all',
  ],
  [
    '(a b) OR c',
    [
      [
        'OR',
        [
          ['TEXT', 'a'],
          ['TEXT', 'b'],
        ],
        ['TEXT', 'c'],
      ],
    ],
    'all',
  ],
  ['is:read', ['SEEN'], 'all'],
  ['is:starred is:unstarred', ['FLAGGED', 'UNFLAGGED'], 'all'],
  [
    'has:attachment',
    [
      [
        'OR',
        ['HEADER', 'Content-Type', 'multipart/mixed'],
        ['HEADER', 'Content-Type', 'multipart/related'],
      ],
    ],
    'all',
  ],
  ['in:inbox foo', ['ALL', ['TEXT', 'foo']], ['inbox']],
  ['in:INBOX', ['!ALL'], ['INBOX']],
  ['in:a OR in:b', [['OR', '!ALL', '!ALL']], ['a', 'b']],
  ['in:a OR foo', [['OR', '!ALL', ['TEXT', 'foo']]], 'all'],
  ['in:a in:b', ['!ALL', '!ALL'], []],
  ['(in:b OR in:a) (in:a OR in:b OR in:c)', expect.anything(), ['b', 'a']],
])('asks for %j the server %j, in %j', (query, criteria, folders) => {
  expect(compiled(query)).toEqual(criteria);
  // The order of the folders counts: those common to both sides come in the order of the left one,
  // so b stands before a in the last row.
  expect(foldersOf(query)).toEqual(folders);
});

it.each([
  ['x NOT y', /^Abstract function not implemented!: /],
  ['before:2018/05/31', /^Function not implemented!: /],
])('refuses %j, which no server is asked', (query, message) => {
  expect(() => compiled(query)).toThrow(message);
  // The messages differ for a date: compile has a visit of its own that throws, while the folder
  // finder falls back on the one it inherits.
  expect(() => foldersOf(query)).toThrow(/^Abstract function not implemented!: /);
});
