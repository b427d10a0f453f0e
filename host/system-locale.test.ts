/*
 * Checks what is read from the locale variables of a desktop. `countryOfDates` simply gets them as
 * an argument, but `systemLocale` asks `Intl` first, which follows the environment that Node was
 * started with, so each case runs the built module in a process of its own.
 */
import { execFileSync } from 'node:child_process';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { buildNodeProgram, type NodeProgram } from '../testing/node-program';
import { countryOfDates } from './system-locale';

let program: NodeProgram;
beforeAll(async () => {
  program = await buildNodeProgram('host/system-locale.ts');
});
afterAll(() => program.remove());

// LC_ALL beats LC_TIME, which beats LANG. An empty variable is passed over, but "C.UTF-8" counts
// and names no country.
it.each([
  [{ LANG: 'en_US.UTF-8', LC_TIME: 'fr_FR.UTF-8' }, 'FR'],
  [{ LANG: 'en_US.UTF-8', LC_TIME: 'fr_FR.UTF-8', LC_ALL: 'de_AT' }, 'AT'],
  [{ LANG: 'ca_ES@valencia', LC_TIME: '' }, 'ES'],
  [{ LANG: 'en_US.UTF-8', LC_TIME: 'C.UTF-8' }, ''],
])('a desktop with %j writes the dates of %j', (environment, expected) => {
  expect(countryOfDates(environment as NodeJS.ProcessEnv)).toBe(expected);
});

it.each([
  [{ LANG: 'de_AT.UTF-8' }, 'de-AT'],
  [{ LANG: 'de_AT.UTF-8', LC_ALL: '' }, 'de-AT'],
  [{ LANG: 'de_DE@euro' }, 'de-DE'],
  [{ LANG: 'C.UTF-8', LC_ALL: '' }, 'en-US'],
  [{ LANG: '' }, 'en-US'],
  [{}, 'en-US'],
])('a desktop with %j speaks %s', (environment, expected) => {
  const script = `console.log((await import(${JSON.stringify(program.path)})).systemLocale())`;
  // Only PATH is handed on, so the tester's own locale can't leak in.
  const locale = execFileSync(process.execPath, ['--input-type=module', '-e', script], {
    env: { PATH: process.env.PATH, ...environment },
    encoding: 'utf8',
  });
  expect(locale.trim()).toBe(expected);
});
