/*
 * Checks when the start scripts rebuild the program and when they refuse to. Each test gets a
 * temporary folder with a `dist` of its own, and `said` runs Node with `QUENBY_DIST` pointing
 * there, then returns what was printed. One test keeps a program open during the start, the other
 * asks the script module directly whether a build is due.
 */
import { execFile } from 'node:child_process';
import { cp, mkdir, mkdtemp, realpath, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { spawnTied } from './tied-process';

let folder: string;
beforeEach(async () => {
  // Resolves links, since the temporary directory may itself be one and the same folder would then
  // have two spellings.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'quenby-sources-')));
});
afterEach(() => rm(folder, { recursive: true }));

/** What a command of the project says when its program lies in the folder. */
const said = (cwd: string, ...args: readonly string[]) =>
  new Promise<string>(resolve => {
    const env = { ...process.env, DISPLAY: ':0', QUENBY_DIST: join(folder, 'dist') };
    // The error is passed over on purpose: a command that refuses ends with a failure, and its
    // words are what the tests look at.
    execFile(process.execPath, args, { cwd, env }, (_error, output, errors) =>
      resolve(output + errors),
    );
  });

it('replaces no program that is still open', async () => {
  const program = join(folder, 'dist', 'main.cjs');
  await mkdir(join(folder, 'dist'));
  await writeFile(join(folder, 'dist', 'package.json'), '{"sources":"former"}');
  // The timer keeps this program running until it is killed.
  await writeFile(program, 'setInterval(() => {}, 1000)');
  const open = spawnTied(process.execPath, [program], { stdio: 'ignore' });
  expect(await said('.', 'scripts/start.mjs')).toContain('Quit Quenby first');
  open.kill();
});

it('builds the sources of a former version, too, which are older than the program', async () => {
  await cp('scripts', join(folder, 'scripts'), { recursive: true });
  for (const name of ['app', 'docs', 'engine', 'host', 'service', 'dist']) {
    await mkdir(join(folder, name));
  }
  const file = join(folder, 'package-lock.json');
  await writeFile(file, '');
  // `what` is put into the script as code. The answer is written without a line break, and as
  // `said` appends the error output, a warning there would spoil the exact comparisons below.
  const ask = (what: string) =>
    said(
      folder,
      '--input-type=module',
      '--eval',
      `import { isBuildDue, stampOfSources } from './scripts/new-sources.mjs'; process.stdout.write(String(${what}))`,
    );
  const sources = await ask('stampOfSources()');
  // Records the present stamp as that of the built program, so nothing is due at first.
  await writeFile(join(folder, 'dist', 'package.json'), JSON.stringify({ sources }));
  expect(await ask('isBuildDue()')).toBe('false');
  // Sets the file's times to 1000 seconds after the start of 1970, far older than `dist`. A check
  // for newer files alone would miss this change.
  await utimes(file, 1000, 1000);
  expect(await ask('isBuildDue()')).toBe('true');
});
