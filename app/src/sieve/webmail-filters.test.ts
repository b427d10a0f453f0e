/*
 * Builds scripts as webmails store them and runs two kinds of reader over them. The first test
 * turns RainLoop filters into editable rules and cuts chosen ones out again; the second lists the
 * rules of any layout for display. Both share the helper that writes a filter block, so its
 * markers have to match what the readers search for.
 */
import { expect, it } from 'vitest';
import { parseServerSieve, stripRainloopFilters } from './rainloop-filters';
import { summarizeSieveScript } from './script-summary';

/**
 * Breaks the text after every 40 characters, so a reader has to accept line ends inside the
 * encoded header.
 */
const base64 = (text: string) => Buffer.from(text).toString('base64').replace(/.{40}/g, '$&\r\n');

/**
 * A definition given as a string goes in as it stands, which lets a test store a header that
 * cannot be decoded, such as '!!!!'.
 */
const filter = (id: string, definition: object | string, commands = 'keep;') => `\
/*
BEGIN:FILTER:${id}
BEGIN:HEADER
${typeof definition === 'string' ? definition : base64(JSON.stringify(definition))}
END:HEADER
*/
${commands}
/* END:FILTER */

`;

const about = (Field: string, Type: string, Value: string, ValueSecond = '') => ({
  Field,
  Type,
  Value,
  ValueSecond,
});
/**
 * The spaces around the folder are deliberate: the rule is expected to carry 'INBOX.Work' without
 * them.
 */
const toWork = { ActionType: 'MoveTo', ActionValue: ' INBOX.Work ' };

it('reads the filters of a webmail as rules', () => {
  const script = [
    filter('f1', {
      Name: 'Größe',
      ConditionsType: 'ANY',
      Conditions: [
        about('Header', 'NotContains', 'a', 'REPLY-TO'),
        about('Header', 'Regex', '.*', ' X-Spam '),
        about('From', 'Regex', 'a|b'),
      ],
      ...toWork,
      MarkAsRead: true,
      Stop: true,
    }),
    filter('f2', {
      Enabled: false,
      Conditions: [about('Subject', 'Is', 'x'), about('Size', 'Is', '1')],
      ...toWork,
    }),
    filter('f3', { Conditions: [about('To', 'Contains', 'x')], ActionType: 'Reject' }),
    filter('f4', '!!!!'),
  ].join('');
  // A header matched against '.*' comes back as a plain test for existence with an empty value. In
  // f2 the size condition is left out while the subject stays, and the reason tells that something
  // is missing.
  expect(parseServerSieve(script)).toEqual([
    {
      sourceId: 'f1',
      name: 'Größe',
      disabled: false,
      conditionMode: 'any',
      conditions: [
        { templateKey: 'replyTo', comparatorKey: 'doesNotContain', value: 'a' },
        { templateKey: 'header', field: 'X-Spam', comparatorKey: 'exists', value: '' },
        { templateKey: 'from', comparatorKey: 'matchesExpression', value: 'a|b' },
      ],
      actions: [
        { templateKey: 'changeFolder', value: '' },
        { templateKey: 'markAsRead', value: '' },
        { templateKey: 'stopProcessing', value: '' },
      ],
      folderPath: 'INBOX.Work',
      supported: true,
    },
    expect.objectContaining({
      sourceId: 'f2',
      name: 'Untitled Rule',
      disabled: true,
      conditionMode: 'all',
      conditions: [{ templateKey: 'subject', comparatorKey: 'equals', value: 'x' }],
      reason: 'it uses a condition Quenby cannot represent yet',
    }),
    expect.objectContaining({ reason: 'it uses an action Quenby cannot represent yet' }),
    expect.objectContaining({
      name: 'Unrecognized rule',
      reason: 'its stored definition could not be decoded',
    }),
  ]);
  // Ids have to match in full: 'f' and ' ' remove nothing, so four ids give a count of 2. What
  // remains starts at f2, and the lazy pattern stops at the first end marker, which keeps f4.
  expect(stripRainloopFilters(script, ['f3', 'f', ' ', 'f1'])).toEqual({
    script: script
      .slice(script.indexOf('/*\nBEGIN:FILTER:f2'))
      .replace(/\/\*\nBEGIN:FILTER:f3[^]*?END:FILTER \*\/\s*/, ''),
    removed: 2,
  });
});

// Unnamed rules are numbered by their place, so the second becomes 'Rule 2'. In the last layout
// but one, the open block at the end has no closing brace and is not listed.
it.each<[layout: string, script: string, rules: object[]]>([
  [
    'of RainLoop',
    filter('a', { Name: 'Work', Enabled: false }, 'fileinto :copy "INBOX.Work";') +
      filter('b', '?'),
    [{ name: 'Work', folder: 'Work', disabled: true }, { name: 'Rule 2' }],
  ],
  [
    'of Roundcube, and our own',
    'require "fileinto";\r\n# rule:[a [b]]\r\nif true { fileinto "A \\"b\\""; }\r\n# rule:[]\r\n# if false\r\n',
    [
      { name: 'a [b]', folder: 'A "b"' },
      { name: 'Rule 2', disabled: true },
    ],
  ],
  [
    'of nobody',
    'require "x";\nif a { if b { stop; } }\nelsif c { fileinto :create "Sub"; }\nif open {',
    [
      { name: 'Rule 1', raw: 'if a { if b { stop; } }' },
      { name: 'Sub', folder: 'Sub' },
    ],
  ],
  ['without rules', 'keep;', [{ name: 'Sieve script', raw: 'keep;' }]],
])('lists the rules in the layout %s', (_layout, script, rules) => {
  const listed = summarizeSieveScript(script);
  // The spread comes second, so a case that states its own raw text overrides the placeholder.
  expect(listed).toEqual(rules.map(rule => ({ raw: expect.any(String), ...rule })));
  for (const { raw } of listed) expect(script).toContain(raw);
});
