/** Programs that the client and its tests need, and Debian's packages that bring them. */
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, resolve } from 'node:path';
import { installedChromium } from '../host/installed-chromium.mjs';
import { giveUp, run } from './project.mjs';

/** For people too who don't have the administrator's folders on their path. */
const folders = [...(process.env.PATH ?? '').split(delimiter), '/usr/sbin', '/usr/local/sbin'];

function isInstalled(program) {
  if (typeof program === 'function') return Boolean(program());
  return folders.some(folder => {
    try {
      accessSync(resolve(folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/** The second lets ordinary people start the first; some systems have it in there. */
const CHROMIUM = ['chromium', 'chromium-sandbox'];

/** Ubuntu has none. The tests then leave out what they would do with it. */
const OPTIONAL = ['firefox-esr'];

export const ONLY_AS_SNAP =
  "Ubuntu has Chromium only as a snap, which cannot show Quenby's windows. Install Google Chrome from google.com/chrome, then type npm start again.";

/**
 * Each need: the programs of which one must be there, or what looks for one, and the packages to install
 * otherwise.
 */
const compiler = [
  [['g++', 'c++'], ['g++']],
  [['make'], ['make']],
  [['python3'], ['python3']],
];
const window = [[[installedChromium], CHROMIUM]];
const keyring = [
  [['gnome-keyring-daemon'], ['gnome-keyring']],
  [['dbus-daemon'], ['dbus']],
];
const tests = [
  ...keyring,
  [['dovecot'], ['dovecot-imapd']],
  [['sievec'], ['dovecot-sieve']],
  // Debian keeps it where no path leads.
  [['/usr/lib/dovecot/managesieve'], ['dovecot-managesieved']],
  [['Xvfb'], ['xvfb']],
  [['openbox'], ['openbox']],
  [['xdotool'], ['xdotool']],
  [['radicale'], ['radicale']],
  [['nginx'], ['nginx']],
  [['lnkinfo'], ['liblnk-utils']],
  // The engine of Safari.
  [['WebKitWebDriver'], ['webkit2gtk-driver']],
  [['firefox-esr'], ['firefox-esr']],
];
/** Makes the certificate of its mail server. */
const service = [[['openssl'], ['openssl']]];
export const needs = { compiler, window, keyring, tests, service };

/** A bare X session has none. */
export const hasSessionBus =
  Boolean(process.env.DBUS_SESSION_BUS_ADDRESS) || existsSync(`/run/user/${process.getuid()}/bus`);

/** Whether something on the session bus keeps passwords, or would be started for it. */
export function hasSecretService() {
  if (!hasSessionBus) return false;
  return ['ListNames', 'ListActivatableNames'].some(method => {
    const { stdout } = spawnSync(
      'dbus-send',
      [
        ...['--session', '--print-reply', '--dest=org.freedesktop.DBus'],
        ...['/org/freedesktop/DBus', `org.freedesktop.DBus.${method}`],
      ],
      { encoding: 'utf8', timeout: 5000 },
    );
    return stdout?.includes('"org.freedesktop.secrets"') ?? false;
  });
}

let isListCurrent = false;

/**
 * Installs what is missing, or ends with a sentence that says what to install.
 *
 * @param hasOtherBrowser whether the caller brings one where the system has none for us
 */
export async function installMissing(wanted, { hasOtherBrowser = false } = {}) {
  const missing = wanted
    .filter(([programs]) => !programs.some(isInstalled))
    .flatMap(([, packages]) => packages);
  if (missing.length === 0) return;

  const asRoot = rightsToInstall();
  const apt = (...args) =>
    run(asRoot[0], [...asRoot.slice(1), 'apt-get', '-qq', ...args], {
      // Standard output belongs to the command that called us.
      stdio: ['ignore', 2, 2],
    });
  // Before any question: a fresh container knows of no package.
  if (asRoot && !isListCurrent) await apt('update');
  isListCurrent = true;

  const browser = missing.includes(CHROMIUM[0]) ? offeredChromium() : [];
  const isWanted = name =>
    OPTIONAL.includes(name)
      ? (versionOnOffer(name) ?? NO_VERSION) !== NO_VERSION
      : !CHROMIUM.includes(name);
  const packages = [...(browser ?? []), ...missing.filter(isWanted)];
  const command = `apt-get install ${packages.join(' ')}`;
  const requests = [];
  if (!asRoot && packages.length > 0) {
    requests.push(`Quenby needs more packages of your system. Please run: sudo ${command}`);
  }
  if (!browser && !hasOtherBrowser) requests.push(ONLY_AS_SNAP);
  if (requests.length > 0) giveUp(requests.join('\n'));
  if (packages.length === 0) return;

  console.error(`Installing ${packages.join(', ')}`);
  const options = ['--yes', '--no-install-recommends'];
  // A machine that is thrown away need not survive a power cut, which costs minutes here.
  if (process.env.CI) options.push('-o', 'Dpkg::Options::=--force-unsafe-io');
  const status = await apt('install', ...options, ...packages);
  if (status !== 0) giveUp(`The packages could not be installed. Please run: sudo ${command}`);
  // The tests start their own. Servers on this machine's network are not what anyone asked for.
  const services = { 'dovecot-imapd': 'dovecot', radicale: 'radicale', nginx: 'nginx' };
  for (const [name, service] of Object.entries(services)) {
    if (!packages.includes(name)) continue;
    spawnSync(asRoot[0], [...asRoot.slice(1), 'systemctl', 'disable', '--now', service], {
      stdio: 'ignore',
    });
  }
}

/**
 * The packages that bring a Chromium with windows of its own, or null where there is none. On Ubuntu the name
 * stands for another package, which installs without complaint, and brings the snap.
 */
function offeredChromium() {
  const [chromium, sandbox] = CHROMIUM.map(versionOnOffer);
  if (chromium === NO_VERSION) return null;
  return chromium && !sandbox ? CHROMIUM.slice(0, 1) : CHROMIUM;
}

const NO_VERSION = '(none)';

/** Undefined for a package that the system has never heard of, as for all before its first "apt-get update". */
function versionOnOffer(name) {
  const { stdout } = spawnSync('apt-cache', ['policy', name], {
    encoding: 'utf8',
    env: { ...process.env, LC_ALL: 'C' },
  });
  return /Candidate: (.+)/.exec(stdout ?? '')?.[1];
}

/** How to run a program as root without a question, if that is possible here. */
function rightsToInstall() {
  if (!isInstalled('apt-get')) return null;
  const quiet = ['env', 'DEBIAN_FRONTEND=noninteractive'];
  if (process.getuid() === 0) return quiet;
  const { status } = spawnSync('sudo', ['--non-interactive', 'true'], { stdio: 'ignore' });
  return status === 0 ? ['sudo', '--non-interactive', ...quiet] : null;
}
