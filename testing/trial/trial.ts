import { once } from 'node:events';
import { DavServer } from '../dav-server';
import { parentsAccount, setUpAccounts, trialAccounts } from './accounts';
import { fillCalendars } from './calendars';
import { prepareTrialDesktop, type Closers } from './trial-client';
import { startTrialMail, type TrialMail } from './trial-mail';

export interface TrialOptions extends TrialMail {
  /** The folder of the built client. */
  readonly program: string;
}

/**
 * Opens the client on a private mail server with two filled accounts, and that of the parents. Prints one JSON
 * line that tells where everything is, before the window opens. Resolves when the client has been closed or
 * this process was asked to end, and nothing is left of it all.
 */
export async function openTrial(options: TrialOptions): Promise<void> {
  const stopped = new Promise(resolve => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, resolve);
  });
  const closers: Closers = [];
  try {
    const server = await startTrialMail(options);
    closers.push(server.stop);

    const desktop = await prepareTrialDesktop(server, closers);
    const { configDir, debuggingPort } = desktop;
    const dav = await DavServer.start(trialAccounts);
    closers.push(() => dav.stop());
    await fillCalendars(dav);
    await setUpAccounts(configDir, server, { davUrl: dav.url, isTrial: true });

    const { host, port } = server.imap;
    const smtp = { host: server.smtp.host, port: server.smtp.port };
    const accounts = [...trialAccounts, parentsAccount].map(({ email, password }) => ({
      email,
      password,
    }));
    const places = { configDir, imap: { host, port }, smtp, dav: dav.url };
    console.log(JSON.stringify({ ...places, accounts, debuggingPort }));

    const client = desktop.start(options.program);
    await Promise.race([once(client, 'exit'), stopped]);
  } finally {
    for (const close of closers.reverse()) await close();
  }
}
