/*
 * Runs real child processes through `Engines` and checks what goes in, what comes out and how they
 * end. Each test puts a program named `drovan` into a fresh folder, which `Engines` gets as its
 * `resourcePath` and so starts as the engine. `runToEnd` collects the `deltas` of a started run
 * until `close`, while the tests of `run` look at the outcome it resolves with. The teardown ends
 * whatever still runs before it removes the folder.
 */
import { access, chmod, copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { EngineEnd, EngineOptions } from '../../app/src/platform/host-requests';
import { Engines } from './engines';

/**
 * The password comes back in scripts below, where neither errors nor logs may show it.
 */
const options: EngineOptions = {
  account: { emailAddress: 'ann@example.com', settings: { imap_password: 'hunter2' } },
  identity: null,
  identityServer: 'http://localhost:5101',
};

let folder: string;
let engines: Engines;
let logged: string[];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-engines-'));
  logged = [];
  const log = (message: string) => logged.push(message);
  engines = new Engines({ configDirPath: '/config', resourcePath: folder, log });
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await engines.endAll();
  await rm(folder, { recursive: true });
});

/** An engine that does what the script says: `lines()` reads its input, `print` writes. */
async function installEngine(script: string) {
  const path = join(folder, 'drovan');
  await writeFile(
    path,
    `#!${process.execPath}
const print = text => process.stdout.write(text);
const lines = () => require('readline').createInterface({ input: process.stdin });
${script}`,
  );
  await chmod(path, 0o700);
}

/** What a run reported, batch by batch, and how it ended. */
async function runToEnd(whenSaid: (run: ReturnType<Engines['start']>) => void = () => {}) {
  const run = engines.start(options);
  const batches: (readonly string[])[] = [];
  run.on('deltas', lines => {
    batches.push(lines);
    whenSaid(run);
  });
  const end = await new Promise<EngineEnd>(resolve => run.on('close', resolve));
  return { batches, lines: batches.flat(), end };
}

it('starts the engine with its mode, folders and secrets where only it sees them', async () => {
  await installEngine(`
    print('Waiting for Account JSON:\\n');
    const said = [];
    lines().on('line', line => {
      if (said.push(JSON.parse(line)) < 3) return;
      const { CONFIG_DIR_PATH, IDENTITY_SERVER } = process.env;
      print(JSON.stringify([process.argv.slice(2), CONFIG_DIR_PATH, IDENTITY_SERVER, said]) + '\\n');
      process.exit();
    });`);
  let hasSent = false;
  const { lines } = await runToEnd(run => {
    // `whenSaid` runs for each batch, and the engine's answer is one too: without the flag it
    // would get a second message while it exits.
    if (!hasSent) run.send({ type: 'wake-workers' });
    hasSent = true;
  });
  expect(lines[0]).toBe('Waiting for Account JSON:');
  // Account and identity come first because `Engines` registers their writer on the first output
  // before the run exists. `--verbose` is missing, as `options` doesn't set `isVerbose`.
  expect(JSON.parse(lines[1]!)).toEqual([
    ['--mode', 'sync', '--info', 'ann@example.com'],
    '/config',
    options.identityServer,
    [options.account, null, { type: 'wake-workers' }],
  ]);
});

it('runs the engine in its own Node, whatever the PATH of a desktop knows', async () => {
  await copyFile('engine/drovan', join(folder, 'drovan'));
  await mkdir(join(folder, 'engine'));
  await writeFile(join(folder, 'engine', 'main.js'), 'console.log(process.execPath)');
  // PATH now leads only to the folder, which holds no Node. The engine inherits it, with
  // `QUENBY_NODE` beside it holding the path expected here.
  vi.stubEnv('PATH', folder);
  expect((await runToEnd()).lines).toEqual([process.execPath]);
});

it('lets Xcode attach to the process', async () => {
  await installEngine(`print(process.pid + '\\n'); lines();`);
  // Takes the place of osascript and keeps the script it is given. The rename makes `script`
  // appear only when complete, so waiting for its existence is enough.
  const tool = `#!/bin/sh\ncp "$1" '${folder}/script.part' && mv '${folder}/script.part' '${folder}/script'\n`;
  await writeFile(join(folder, 'osascript'), tool, { mode: 0o700 });
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  vi.stubEnv('TMPDIR', folder);
  const { lines } = await runToEnd(async run => {
    run.attachToXcode();
    await vi.waitFor(() => access(join(folder, 'script')), 10_000);
    run.kill();
  });
  const script = await readFile(join(folder, 'script'), 'utf8');
  expect(script).toContain(`keystroke "${lines[0]}"`);
  expect(script).toMatch(/menu "Debug"[^]*delay 0\.5[^]*button "Attach"/);
  expect(logged).toEqual([]);
});

// `Grüße` and its newline take 8 bytes; the cut after 3 leaves `G`, `r` and the first of the two
// bytes of `ü`. Decoded separately, both pieces would show replacement characters.
it('hands on whole lines in order, even those split within a character', async () => {
  await installEngine(`
    const line = Buffer.from('Grüße\\n');
    print('first\\n\\nsecond\\n');
    process.stdout.write(line.subarray(0, 3));
    setTimeout(() => process.stdout.write(line.subarray(3)), 100);`);
  const { lines, end } = await runToEnd();
  expect(lines).toEqual(['first', '', 'second', 'Grüße']);
  expect(end).toEqual({ code: 0, signal: null, error: null });
});

// Standard output has no final newline here, so the end of the process decides: complete JSON is
// handed on or read as an error, half a line is dropped. The last case writes 200000 + 7 + 1
// characters, of which 102400 are kept: 102392 `x`, the password and a newline. Then 9 asterisks
// replace the 7 letters.
it.each([
  // what it writes last, exit code, reported error, further line
  [`print('{"error":"no hunter2"}')`, 1, /^no \*{9}$/, []],
  [`require('fs').closeSync(0); print('{"error":"no hunter2"}')`, 1, /^no \*{9}$/, []],
  [`print('{"type":"persist"}')`, 0, null, ['{"type":"persist"}']],
  [`print('dbg::hunter2')`, 0, null, []],
  [`print('half a li')`, 3, null, []],
  [`console.error('x'.repeat(200000) + 'hunter2')`, 0, /^x{102392}\*{9}\n$/, []],
])('ends after %s with code %i and error %s', async (script, code, message, lines) => {
  await installEngine(`process.exitCode = ${code}; ${script};`);
  const run = await runToEnd();
  expect(run.end).toEqual({
    code,
    signal: null,
    error: message && { message: expect.stringMatching(message) },
  });
  expect(run.lines).toEqual(lines);
  expect(logged.join()).not.toContain('hunter2');
});

it('reports a stop as SIGTERM, and an engine that cannot be started', async () => {
  await installEngine(`print('ready\\n'); setInterval(() => {}, 1000);`);
  const { end } = await runToEnd(run => run.kill());
  expect(end).toEqual({ code: null, signal: 'SIGTERM', error: null });

  // Without the file Node gives an `error` event and no process id, so `Engines` never lists the
  // engine as running and `endAll` has no exit to wait for. In `run`, `once` turns the event into
  // the rejection.
  await rm(join(folder, 'drovan'));
  const { end: missing } = await runToEnd();
  expect(missing).toMatchObject({ code: -1, error: { message: /spawn .*ENOENT/ } });
  await expect(engines.run('migrate', options)).rejects.toThrow(/spawn .*ENOENT/);
});

it('stops an engine that no longer listens', async () => {
  await installEngine(`
    require('fs').closeSync(0);
    print('deaf\\n');
    setInterval(() => {}, 1000);`);
  // The interval keeps the engine alive and nobody calls `kill`, so the run closes only because
  // writing to the closed input fails.
  const { end } = await runToEnd(run => setTimeout(() => run.send({}), 50));
  expect(end).toMatchObject({ code: -2, signal: null });
});

// The script answers to the identity, its second line. Then it destroys its input, which would
// otherwise keep it alive while `run` waits for `close`.
it('waits for the end of a test run and gives back all that was printed', async () => {
  await installEngine(`
    print('Waiting\\n');
    lines().on('line', line => {
      if (line !== 'null') return;
      console.error('a warning');
      print('{"error":"ErrorAuthentication"}');
      process.exitCode = 1;
      process.stdin.destroy();
    });`);
  const pieces: string[] = [];
  const outcome = await engines.run('test', options, { onOutput: text => pieces.push(text) });
  expect(outcome).toEqual({
    code: 1,
    signal: null,
    output: 'Waiting\n{"error":"ErrorAuthentication"}',
    errorOutput: 'a warning\n',
  });
  expect(pieces.join('')).toContain('a warning');
});

it('writes nothing to a migrating engine', async () => {
  await installEngine(`
    print('running migration');
    process.stdin.on('data', () => print('input!'));
    setTimeout(() => { print(process.argv.slice(2).join(' ')); process.exit(); }, 100);`);
  // Without an `account` key `Engines` writes nothing and leaves out `--info`. Any input would
  // show as `input!` between the two texts; the 100 ms give it time to arrive.
  const { output } = await engines.run('migrate', { identityServer: '' });
  expect(output).toBe('running migration--mode migrate');
});

it('has every engine ended before the database is deleted, however long that takes', async () => {
  await installEngine(`
    process.on('SIGTERM', () => setTimeout(() => {
      require('fs').writeFileSync(${JSON.stringify(join(folder, 'done'))}, 'yes');
      process.exit();
    }, 1500));
    print('ready\\n');
    setInterval(() => {}, 1000);`);
  const run = engines.start(options);
  // The script prints only after setting its SIGTERM handler. An earlier signal would end it at
  // once, and `done` would never be written.
  await new Promise(resolve => run.on('deltas', resolve));

  const begin = Date.now();
  await engines.close(); // a program that quits does not wait that long
  expect(Date.now() - begin).toBeLessThan(1400);
  vi.unstubAllEnvs();
  // `close` gave up after 1000 ms of the 1500, so the engine still counts as running and this
  // waits for its real exit.
  await engines.endAll();
  expect(await readFile(join(folder, 'done'), 'utf8')).toBe('yes');
});
