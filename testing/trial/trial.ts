import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { desktopOfItsOwn } from '../client';
import { DavServer } from '../dav-server';
import { startDisplay } from '../display';
import { findFreePort } from '../free-port';
import { startMailServer } from '../mail-server';
import { fillMailbox } from '../mailbox/mailbox';
import { startSessionBus } from '../session-bus';
import { spawnTied, stopProcess } from '../tied-process';
import { setUpAccounts, trialAccounts } from './accounts';
import { fillCalendars } from './calendars';

export interface TrialOptions {
  /** The folder of the built client. */
  readonly program: string;
  /** How many messages the first account has. */
  readonly messages: number;
}

/**
 * Opens the client on a private mail server with two filled accounts. Prints one JSON line that tells
 * where everything is, before the window opens. Resolves when the client has been closed or this
 * process was asked to end, and nothing is left of it all.
 */
export async function openTrial(options: TrialOptions): Promise<void> {
  const stopped = new Promise(resolve => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, resolve);
  });
  const closers: Array<() => Promise<unknown>> = [];
  try {
    const server = await startMailServer({ accounts: trialAccounts });
    closers.push(server.stop);
    for (const [seed, { email, life }] of trialAccounts.entries()) {
      const count = seed === 0 ? options.messages : 400;
      fillMailbox(server.mailbox(email), { email, life, messages: count, seed });
    }

    const configDir = await mkdtemp(join(tmpdir(), 'quenby-trial-'));
    closers.push(() => rm(configDir, { recursive: true, force: true, maxRetries: 5 }));
    const dav = await DavServer.start(trialAccounts);
    closers.push(() => dav.stop());
    await fillCalendars(dav);
    await setUpAccounts(configDir, server, { davUrl: dav.url });
    // Chosen here and not by Chromium, since it is told before the window opens.
    const debuggingPort = await findFreePort();

    const display = await personsDisplay(closers);
    const bus = await startSessionBus({ display });
    closers.push(bus.stop);

    const { host, port } = server.imap;
    const smtp = { host: server.smtp.host, port: server.smtp.port };
    const accounts = trialAccounts.map(({ email, password }) => ({ email, password }));
    const places = { configDir, imap: { host, port }, smtp, dav: dav.url };
    console.log(JSON.stringify({ ...places, accounts, debuggingPort }));

    const client = spawnTied(
      process.execPath,
      ['--no-warnings', join(options.program, 'main.js'), '--config-dir-path', configDir],
      {
        env: {
          ...process.env,
          ...desktopOfItsOwn(configDir),
          ...bus.env,
          DISPLAY: display,
          QUENBY_DEBUGGING_PORT: `${debuggingPort}`,
          // So that TLS works too, with all its checks.
          NODE_EXTRA_CA_CERTS: server.certificateFile,
        },
        // Standard output is for the line above.
        stdio: ['ignore', 2, 2],
        // Ctrl+C reaches the whole group, but only we ask the client to end.
        detached: true,
      },
    );
    closers.push(() => stopProcess(client));
    await Promise.race([once(client, 'exit'), stopped]);
  } finally {
    for (const close of closers.reverse()) await close();
  }
}

/** The person's own, or a hidden one where there is none: a browser-test tool still reaches that. */
async function personsDisplay(closers: Array<() => Promise<unknown>>): Promise<string> {
  if (process.env.DISPLAY) return process.env.DISPLAY;
  console.error('There is no display here, so the client opens on a hidden one.');
  const display = await startDisplay();
  closers.push(display.stop);
  return display.name;
}
