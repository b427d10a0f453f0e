import { expect, it } from 'vitest';
import { LocalizedErrorStrings } from './error-strings';
import { responseOf } from './run-outcome';

const account = { settings: { imap_password: 'hunter2' } };
const outcome = (output: string, code: number | null = 1, errorOutput = '') => ({
  ...{ output, errorOutput, code, signal: code === null ? 'SIGKILL' : null },
});

it('gives the object that ends a successful run', () => {
  expect(responseOf('test', outcome('Waiting\n{"ok":1}', 0))).toEqual({ ok: 1 });
});

it.each([
  [
    'a known error of a server',
    outcome('Waiting\n{"error":"ErrorAuthentication","error_service":"smtp","log":"no hunter2"}'),
    'Authentication Error - Check your username and password. (SMTP)',
    'no *********',
  ],
  ['other words', outcome('{"error":"toString"}', 1, 'a warning'), 'toString', 'a warning'],
  [
    'a line break behind the answer',
    outcome('{"ok":1}\n', 0),
    'An unknown error has occurred drovan: 0. {"ok":1}\n',
    '{"ok":1}\n',
  ],
  [
    'a sudden death',
    outcome('hunter2', null),
    'An unknown error has occurred drovan: signal SIGKILL. *********',
    '*********',
  ],
  ['a list', outcome('[]'), 'An unknown error has occurred drovan: 1. []', '[]'],
  [
    'no network',
    outcome('{"offline" : true}\n'),
    LocalizedErrorStrings.ErrorConnection,
    '{"offline" : true}\n',
  ],
])('tells the person of %s', (_case, ended, message, rawLog) => {
  const fail = () => responseOf('test', ended, { account });
  expect(fail).toThrow(expect.objectContaining({ message, rawLog }));
});
