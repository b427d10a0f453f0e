import type { ChildProcess } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { copyFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout } from 'node:timers/promises';
import { SessionBus as BusConnection } from '../host/session-bus';
import { spawnTied, stopProcess } from './tied-process';

/** The dialog in which GNOME Keyring asks for its password, started by the bus when needed. */
const PASSWORD_PROMPTER = '/usr/share/dbus-1/services/org.gnome.keyring.SystemPrompter.service';

export interface SessionBus {
  readonly address: string;
  /** What a program needs to use this bus and its keyring, to be laid over its environment. */
  readonly env: Readonly<Record<string, string>>;
  /** The password that unlocks the keyring. */
  readonly password: string;
  /** Absent on a bus without a keyring. */
  readonly keyringProcess?: ChildProcess;
  stop(): Promise<void>;
}

/**
 * A session bus for one test or trial, with an unlocked keyring that dies with it. The person's own
 * bus and keyring are never touched.
 */
export async function startSessionBus(
  options: { keyring?: boolean; display?: string } = {},
): Promise<SessionBus> {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-bus-'));
  const env: Record<string, string> = {
    HOME: folder,
    XDG_DATA_HOME: join(folder, 'data'),
    XDG_CONFIG_HOME: join(folder, 'config'),
    XDG_RUNTIME_DIR: join(folder, 'run'),
    ...(options.display && { DISPLAY: options.display }),
  };
  for (const path of [env.XDG_DATA_HOME!, env.XDG_CONFIG_HOME!, env.XDG_RUNTIME_DIR!]) {
    await mkdir(path, { mode: 0o700 });
  }
  const processes: ChildProcess[] = [];
  const stop = async () => {
    for (const child of processes.reverse()) await stopProcess(child);
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  };

  try {
    const config = await writeConfig(folder);
    const daemonOptions = ['--nofork', '--print-address=1', `--config-file=${config}`];
    const daemon = start('dbus-daemon', daemonOptions, env);
    processes.push(daemon);
    const address = await firstLine(daemon);
    env.DBUS_SESSION_BUS_ADDRESS = address;

    const password = randomBytes(12).toString('hex');
    const keyringProcess = options.keyring === false ? undefined : startKeyring(env, password);
    if (keyringProcess) {
      processes.push(keyringProcess);
      await hasKeyring(address);
    }
    const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = env;
    return {
      address,
      env: { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR: XDG_RUNTIME_DIR! },
      password,
      keyringProcess,
      stop,
    };
  } catch (error) {
    await stop();
    throw error;
  }
}

/** Own rules: the system's would let the bus start services of the machine, a keyring among them. */
async function writeConfig(folder: string): Promise<string> {
  const services = join(folder, 'services');
  await mkdir(services);
  await copyFile(PASSWORD_PROMPTER, join(services, basename(PASSWORD_PROMPTER))).catch(() => {});
  const path = join(folder, 'bus.conf');
  await writeFile(
    path,
    `<!DOCTYPE busconfig PUBLIC "-//freedesktop//DTD D-Bus Bus Configuration 1.0//EN"
 "http://www.freedesktop.org/standards/dbus/1.0/busconfig.dtd">
<busconfig>
  <type>session</type>
  <listen>unix:path=${join(folder, 'bus')}</listen>
  <servicedir>${services}</servicedir>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>
`,
  );
  return path;
}

function startKeyring(env: Record<string, string>, password: string): ChildProcess {
  const keyring = start(
    'gnome-keyring-daemon',
    ['--foreground', '--unlock', '--components=secrets'],
    env,
  );
  keyring.stdin!.end(password);
  return keyring;
}

function start(
  command: string,
  args: readonly string[],
  env: Readonly<Record<string, string>>,
): ChildProcess {
  return spawnTied(command, args, {
    env: { ...process.env, ...env },
    stdio: ['pipe', 'pipe', 'ignore'],
  });
}

async function hasKeyring(address: string): Promise<void> {
  const bus = await BusConnection.connect(address);
  try {
    for (const deadline = Date.now() + 10_000; Date.now() < deadline; await setTimeout(10)) {
      if (await bus.hasOwner('org.freedesktop.secrets')) return;
    }
    throw new Error('The keyring did not come up');
  } finally {
    bus.close();
  }
}

async function firstLine(child: ChildProcess): Promise<string> {
  const lines = createInterface({ input: child.stdout! });
  const failed = new Promise<never>((_resolve, reject) => {
    child.once('error', reject);
    child.once('exit', code =>
      reject(new Error(`${child.spawnfile} ended with ${code} before it was ready`)),
    );
  });
  failed.catch(() => {}); // its end is expected later
  const [line] = await Promise.race([once(lines, 'line'), failed]);
  return line as string;
}
