import { execFile } from 'node:child_process';
import { chmod, mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';

const ONLY_AS_SNAP =
  "Ubuntu has Chromium only as a snap, which cannot show Quenby's windows. Install Google Chrome from google.com/chrome, then type npm start again.\n";

/** What a system's apt tells of a package. */
const IS_THERE = 'Candidate: 156.0.8078.159-1';
const IS_ONLY_A_NAME = 'Candidate: (none)';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-system-'));
  await mkdir(join(folder, 'lists'));
  // As apt answers without any list, and always with success.
  await program('apt-cache', `cat "${folder}/lists/$2" 2>/dev/null; exit 0`);
  // Installs whatever it is told to.
  await program('apt-get', `echo "$*" >> ${folder}/done; [ "$2" != update ] || . ${folder}/update`);
  await Promise.all(['env', 'cat'].map(name => symlink(`/usr/bin/${name}`, join(folder, name))));
});
afterEach(() => rm(folder, { recursive: true }));

async function program(name: string, script: string) {
  await writeFile(join(folder, name), `#!/bin/sh\n${script}\n`);
  await chmod(join(folder, name), 0o755);
}

/** The lists of a system, which only an update brings to a fresh container. */
async function offer(packages: Readonly<Record<string, string>>, areListsThere = true) {
  const lines = Object.entries(packages).map(([name, answer]) => {
    return `echo '${name}:\n  ${answer}' > ${folder}/lists/${name}`;
  });
  await writeFile(join(folder, 'update'), lines.join('\n'));
  if (areListsThere) await new Promise(done => execFile('/bin/sh', [join(folder, 'update')], done));
}

/** Installs what the windows and one more program need. Gives what it says, and what apt had to do. */
async function install({ asRoot = false, options = {} } = {}) {
  const script = `
    process.getuid = () => ${asRoot ? 0 : 1000};
    const { installMissing, needs } = await import('./scripts/system-packages.mjs');
    await installMissing([...needs.window, [['no-such-program'], ['more', 'firefox-esr']]], ${JSON.stringify(options)});
    console.error('Ready');`;
  const said = await new Promise<string>(resolve => {
    const args = ['--input-type=module', '--eval', script];
    execFile(process.execPath, args, { env: { PATH: folder } }, (_error, _output, errors) =>
      resolve(errors),
    );
  });
  const done = await readFile(join(folder, 'done'), 'utf8').catch(() => '');
  return { said, installed: /install .*recommends (.*)/.exec(done)?.[1] };
}

const UBUNTU = { chromium: IS_ONLY_A_NAME };
const DEBIAN = { chromium: IS_THERE, 'chromium-sandbox': IS_THERE, 'firefox-esr': IS_THERE };

it.each([
  ['Debian', DEBIAN, 'chromium chromium-sandbox more firefox-esr'],
  ['a system whose Chromium brings its sandbox', { chromium: IS_THERE }, 'chromium more'],
  ['a system that knows of no package yet', {}, 'chromium chromium-sandbox more'],
])('asks people on %s for all packages at once', async (_system, packages, wanted) => {
  await offer(packages);
  const { said } = await install();
  expect(said).toBe(
    `Quenby needs more packages of your system. Please run: sudo apt-get install ${wanted}\n`,
  );
});

it('sends people on Ubuntu to Google Chrome, and not to a package that brings the snap', async () => {
  await offer(UBUNTU);
  await program('chromium-browser', 'exec /snap/bin/chromium "$@"');
  expect((await install()).said).toBe(
    `Quenby needs more packages of your system. Please run: sudo apt-get install more\n${ONLY_AS_SNAP}`,
  );
  expect(await install({ asRoot: true })).toEqual({ said: ONLY_AS_SNAP, installed: undefined });

  await program('google-chrome-stable', '');
  expect((await install({ asRoot: true })).installed).toBe('more');
});

it('installs Chromium in a fresh container, which has no lists before the first update', async () => {
  await offer(DEBIAN, false);
  const { installed } = await install({ asRoot: true });
  expect(installed).toBe('chromium chromium-sandbox more firefox-esr');
});

it("installs the rest in Ubuntu's container for tests that bring a browser", async () => {
  await offer(UBUNTU, false);
  const { said, installed } = await install({ asRoot: true, options: { hasOtherBrowser: true } });
  expect(installed).toBe('more');
  expect(said).toContain('Ready');
});

it.each([
  [
    '12.22.9',
    'Quenby needs Node.js 20.15 or newer, and this is 12.22.9. Get it from nodejs.org.\n',
  ],
  [
    '20.14.0',
    'Quenby needs Node.js 20.15 or newer, and this is 20.14.0. Get it from nodejs.org.\n',
  ],
  ['20.15.0', ''],
  ['22.3.0', ''],
])('tells who has Node %s: "%s"', async (version, expected) => {
  const script = `
    Object.defineProperty(process, 'versions', { value: { node: '${version}' } });
    require('./scripts/node-version.cjs');`;
  const said = await new Promise(resolve => {
    execFile(process.execPath, ['--eval', script], (_error, _output, errors) => resolve(errors));
  });
  expect(said).toBe(expected);
});
