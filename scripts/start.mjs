/** Opens the client, after installing and building what that takes. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { installNpmPackages } from './npm-packages.mjs';
import { dist, giveUp, run } from './project.mjs';
import { hasSecretService, installMissing, needs } from './system-packages.mjs';

const args = process.argv.slice(2);
const onlyTells = args.some(arg => ['-h', '--help', '-v', '--version'].includes(arg));

if (!process.env.DISPLAY && !onlyTells) {
  giveUp('Quenby opens windows but finds no display: start it in a terminal of your desktop.');
}
await installMissing(hasSecretService() ? needs.window : [...needs.window, ...needs.keyring]);
await installNpmPackages();
const { buildAll } = await import('./build.mjs');
await buildAll();

const client = [process.execPath, '--no-warnings', join(dist, 'main.js'), ...args];
// A bare X session has no bus of its own, and without one there is no place for passwords.
const hasSessionBus =
  process.env.DBUS_SESSION_BUS_ADDRESS || existsSync(`/run/user/${process.getuid()}/bus`);
const [command, ...rest] = hasSessionBus ? client : ['dbus-run-session', '--', ...client];
process.exitCode = await run(command, rest, { cwd: process.env.INIT_CWD ?? process.cwd() });
