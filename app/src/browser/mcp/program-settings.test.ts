/*
 * Has real settings files and small shell scripts stand for the assistant programs, in a temporary
 * home folder, and checks what addToProgram leaves in them. It covers a TOML file, a JSON file and
 * a command line program, and that the token stays out of arguments and error messages where
 * others could read it.
 */
import { spawnSync } from 'node:child_process';
import { chmod, mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { addToProgram } from './assistant-programs';

const access = { url: 'http://127.0.0.1:2587/mcp', token: 'a-token' };
const table = `[mcp_servers.quenby]
url = "http://127.0.0.1:2587/mcp"
http_headers = { "Authorization" = "Bearer a-token" }`;

/**
 * New for each test, so the paths below are functions that look at it late.
 */
let home: string;
const codex = () => join(home, '.codex', 'config.toml');
const desktop = () => join(home, '.config', 'Claude', 'claude_desktop_config.json');

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'quenby-home-'));
  // Leads the code to the temporary folder instead of the settings of whoever runs the tests.
  vi.stubEnv('HOME', home);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(home, { recursive: true });
});

// Each row is the file before and after. The own table is replaced where it stands, together with
// its subtable, while a comment ahead of the next table stays. Windows line ends outside it are
// kept, though the new table has plain ones.
it.each([
  ['', `${table}\n`],
  ['model = "x"\n\n\n', `model = "x"\n\n${table}\n`],
  [
    'a = 1\n[mcp_servers.quenby]\nurl = "old"\n\n[mcp_servers.other]\nurl = "kept"\n',
    `a = 1\n${table}\n\n[mcp_servers.other]\nurl = "kept"\n`,
  ],
  ['[mcp_servers.quenby]\nurl = "old"', `${table}\n\n`],
  [
    '[mcp_servers.quenby]\nurl = "old"\n\n[mcp_servers.quenby.http_headers]\nAuthorization = "x"\n\n[a]\n',
    `${table}\n\n[a]\n`,
  ],
  [
    'a = 1\r\n[mcp_servers.quenby]\r\nurl = "old"\r\n\r\n# Kept\r\n[b]\r\n',
    `a = 1\r\n${table}\n\n# Kept\r\n[b]\r\n`,
  ],
])('changes nothing but its own table in %j', async (before, after) => {
  await mkdir(join(home, '.codex'));
  await writeFile(codex(), before);
  await addToProgram('codex', access);
  expect(await readFile(codex(), 'utf8')).toBe(after);
});

it('keeps what else Claude Desktop knows', async () => {
  expect(await addToProgram('claude-desktop', access)).toBe(false);
  await mkdir(join(home, '.config', 'Claude'), { recursive: true });
  // Node cannot be found through this path, so the entry has to bring one that works.
  vi.stubEnv('PATH', '/nowhere');
  await addToProgram('claude-desktop', access);
  // A new file holds the token and is for its owner alone; one that exists keeps its mode, as the
  // 0640 below shows.
  expect((await stat(desktop())).mode & 0o777).toBe(0o600);

  await writeFile(desktop(), '{"theme":"dark","mcpServers":{"other":{"command":"x"},"quenby":1}}');
  await chmod(desktop(), 0o640);
  await addToProgram('claude-desktop', access);
  expect((await stat(desktop())).mode & 0o777).toBe(0o640);
  const { theme, mcpServers } = JSON.parse(await readFile(desktop(), 'utf8'));
  expect(theme).toBe('dark');
  expect(mcpServers.other).toEqual({ command: 'x' });
  const { env } = mcpServers.quenby;
  expect(env.QUENBY_TOKEN).toBe('Bearer a-token');
  // As from the menu: only shells know the folder of nvm. Beside Node lies the program that fetches others.
  const surroundings = { PATH: '/nowhere', ...env };
  expect(spawnSync('node', ['--version'], { env: surroundings }).status).toBe(0);
  // Every user of the computer can read the arguments of a program that runs.
  expect(JSON.stringify(mcpServers.quenby.args)).not.toContain('a-token');
});

// Broken JSON, a list in place of an object at either level, and a byte that UTF-8 does not allow
// between two braces.
it.each(['{ broken', '[]', '{"mcpServers":[]}', Buffer.from([123, 0xff, 125])])(
  'leaves settings alone that it cannot read: %s',
  async content => {
    await mkdir(join(home, '.config', 'Claude'), { recursive: true });
    await writeFile(desktop(), content);
    await expect(addToProgram('claude-desktop', access)).rejects.toThrow(desktop());
    // Compared as bytes, since decoding could hide a change.
    expect(await readFile(desktop())).toEqual(Buffer.from(content));
  },
);

it('has the command line program note the address, and never quotes the token', async () => {
  const program = join(home, 'claude');
  const shell = join(home, 'shell');
  const log = join(home, 'log');
  vi.stubEnv('SHELL', shell);
  const write = (path: string, script: string) =>
    writeFile(path, `#!/bin/sh\n${script}\n`, { mode: 0o700 });
  await write(shell, 'echo Welcome; exit 1');
  expect(await addToProgram('claude-code', access)).toBe(false);

  // The greeting and the farewell must be skipped: only a line with the path of an existing file
  // counts.
  await write(shell, `echo Welcome; echo ${program}; echo Bye`);
  // Notes each argument on a line of its own and succeeds only for "add". The removal before it
  // therefore fails, and must not stop the rest.
  await write(program, `for a in "$@"; do echo "$a" >> ${log}; done; [ "$2" = add ]`);
  expect(await addToProgram('claude-code', access)).toBe(true);
  // The line breaks on both sides prove that the header came as a single argument.
  expect(await readFile(log, 'utf8')).toContain('\nAuthorization: Bearer a-token\n');
  // The first quotes its arguments, token included; the second says nothing, so the message has to
  // be made from the exit code.
  for (const end of ['echo "refused: $*" >&2; exit 2', 'exit 2']) {
    await write(program, end);
    const failure = await addToProgram('claude-code', access).catch(error => error);
    expect(failure).toBeInstanceOf(Error);
    // The stack and the cause are looked at too, since a failed command's error carries its full
    // command line.
    expect(String(failure.stack) + String(failure.cause)).not.toContain('a-token');
  }
});
