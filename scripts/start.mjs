/**
 * Opens the client, after installing and building what that takes. Without a display it runs the mail
 * service instead, so that a browser elsewhere can show the mail.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { installDesktopEntry } from './desktop-entry.mjs';
import { isBuildDue, isProgramOpen } from './new-sources.mjs';
import { installNpmPackages } from './npm-packages.mjs';
import { dist, giveUp, run } from './project.mjs';
import { hasSecretService, hasSessionBus, needs } from './system-packages.mjs';

const args = process.argv.slice(2);
const onlyTells = args.some(arg => ['-h', '--help', '-v', '--version'].includes(arg));

const { DISPLAY, WAYLAND_DISPLAY } = process.env;
if (WAYLAND_DISPLAY && !DISPLAY && !onlyTells && !args.includes('--browser')) {
  giveUp(
    "Quenby's windows need X11, which your desktop imitates once the package xwayland is installed. Install it, log in again, and type npm start.",
  );
}
if (args.includes('--browser') || (!DISPLAY && !onlyTells)) {
  const { runService } = await import('./service.mjs');
  process.exit(await runService(args.filter(arg => arg !== '--browser')));
}
const isDue = isBuildDue();
// Its engines would go on with the new program under the former one's windows.
if (isDue && isProgramOpen()) {
  giveUp('There is a newer version to build. Quit Quenby first, then type npm start again.');
}
await installNpmPackages(hasSecretService() ? needs.window : [...needs.window, ...needs.keyring]);
if (isDue) {
  const { buildAll } = await import('./build.mjs');
  await buildAll();
}
if (!onlyTells) {
  await installDesktopEntry().catch(({ message }) => {
    console.error(`Your desktop will not know Quenby: ${message}`);
  });
}

// Without a bus there would be no place for passwords.
const bus = hasSessionBus ? null : await startSessionBus();
process.exitCode = await run(process.execPath, ['--no-warnings', join(dist, 'main.cjs'), ...args], {
  // Paths on the command line are meant from where it was typed.
  cwd: process.env.INIT_CWD ?? process.cwd(),
  // Whoever closes the terminal keeps their mail open. A bus of our own ends with it, though, and the keyring too.
  detached: !bus,
});
bus?.kill();

async function startSessionBus() {
  const options = ['--session', '--nofork', '--nopidfile', '--print-address=1'];
  const daemon = spawn('setpriv', ['--pdeathsig', 'TERM', 'dbus-daemon', ...options], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [address] = await once(daemon.stdout.setEncoding('utf8'), 'data');
  process.env.DBUS_SESSION_BUS_ADDRESS = address.trim();
  return daemon;
}
