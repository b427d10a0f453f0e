import { execFileSync } from 'node:child_process';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { buildNodeProgram, type NodeProgram } from '../testing/node-program';

let program: NodeProgram;
beforeAll(async () => {
  program = await buildNodeProgram('host/system-locale.ts');
});
afterAll(() => program.remove());

it.each([
  [{ LANG: 'de_AT.UTF-8' }, 'de-AT'],
  [{ LANG: 'de_AT.UTF-8', LC_ALL: '' }, 'de-AT'],
  [{ LANG: 'C.UTF-8', LC_ALL: '' }, 'en-US'],
  [{ LANG: '' }, 'en-US'],
  [{}, 'en-US'],
])('a desktop with %j speaks %s', (environment, expected) => {
  const script = `console.log((await import(${JSON.stringify(program.path)})).systemLocale())`;
  const locale = execFileSync(process.execPath, ['--input-type=module', '-e', script], {
    env: { PATH: process.env.PATH, ...environment },
    encoding: 'utf8',
  });
  expect(locale.trim()).toBe(expected);
});
