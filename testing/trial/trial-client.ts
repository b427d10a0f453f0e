import type { ChildProcess } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { desktopOfItsOwn } from '../client';
import { startDisplay } from '../display';
import { findFreePort } from '../free-port';
import type { MailServer } from '../mail-server';
import { startSessionBus } from '../session-bus';
import { spawnTied, stopProcess } from '../tied-process';

/** What has to be ended with a trial, in the order in which it was begun. */
export type Closers = Array<() => Promise<unknown>>;

/** A place in which a client can be started that leaves nothing behind. */
export interface TrialDesktop {
  readonly configDir: string;
  readonly debuggingPort: number;
  start(program: string, env?: Readonly<Record<string, string>>): ChildProcess;
}

export async function prepareTrialDesktop(
  server: MailServer,
  closers: Closers,
): Promise<TrialDesktop> {
  const configDir = await mkdtemp(join(tmpdir(), 'quenby-trial-'));
  closers.push(() => rm(configDir, { recursive: true, force: true, maxRetries: 5 }));
  // Chosen here and not by Chromium, since it is told before the window opens.
  const debuggingPort = await findFreePort();
  const display = await personsDisplay(closers);
  const bus = await startSessionBus({ display });
  closers.push(bus.stop);
  return {
    configDir,
    debuggingPort,
    start(program, env) {
      const client = spawnTied(
        process.execPath,
        ['--no-warnings', join(program, 'main.cjs'), '--config-dir-path', configDir],
        {
          env: {
            ...process.env,
            ...desktopOfItsOwn(configDir),
            ...bus.env,
            DISPLAY: display,
            QUENBY_DEBUGGING_PORT: `${debuggingPort}`,
            // So that TLS works too, with all its checks.
            NODE_EXTRA_CA_CERTS: server.certificateFile,
            ...env,
          },
          // Standard output is for the line that tells where everything is.
          stdio: ['ignore', 2, 2],
          // Ctrl+C reaches the whole group, but only we ask the client to end.
          detached: true,
        },
      );
      closers.push(() => stopProcess(client));
      return client;
    },
  };
}

/** The person's own, or a hidden one where there is none: a browser-test tool still reaches that. */
async function personsDisplay(closers: Closers): Promise<string> {
  if (process.env.DISPLAY) return process.env.DISPLAY;
  console.error('There is no display here, so the client opens on a hidden one.');
  const display = await startDisplay();
  closers.push(display.stop);
  return display.name;
}
