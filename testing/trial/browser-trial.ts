import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findServicePort, ServiceProgram } from '../service-program';
import { trialAccounts } from './accounts';
import type { TrialOptions } from './trial';
import { prepareTrialDesktop, type Closers } from './trial-client';
import { startTrialMail } from './trial-mail';

/**
 * Runs the hosted service on a private mail server, with a person and two filled mailboxes. Prints one
 * JSON line that tells where everything is. With a display it also opens a desktop client that has no
 * account yet and can sign in there. Resolves when this process was asked to end, and nothing is
 * left of it all.
 */
export async function openBrowserTrial({ program, ...mail }: TrialOptions): Promise<void> {
  const stopped = new Promise(resolve => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, resolve);
  });
  const closers: Closers = [];
  try {
    const server = await startTrialMail(mail);
    closers.push(server.stop);
    const dataFolder = await mkdtemp(join(tmpdir(), 'quenby-service-'));
    closers.push(() => rm(dataFolder, { recursive: true, force: true, maxRetries: 5 }));
    const service = new ServiceProgram({
      program,
      dataFolder,
      port: await findServicePort(),
      // So that it also trusts the mail server with filters.
      env: { NODE_EXTRA_CA_CERTS: server.certificateFile },
    });

    const [person] = trialAccounts;
    await service.addPerson(person, 'Nora Lind');
    for (const account of trialAccounts) await service.addMailbox(server, account, person.email);
    await service.start();
    closers.push(() => service.stop());

    const desktop = process.env.DISPLAY ? await prepareTrialDesktop(server, closers) : undefined;
    const { imap, smtp } = server;
    const login = ({ email, password }: (typeof trialAccounts)[number]) => ({ email, password });
    console.log(
      JSON.stringify({
        site: service.site,
        person: login(person),
        mailboxes: trialAccounts.map(login),
        imap: { host: imap.host, port: imap.port },
        smtp: { host: smtp.host, port: smtp.port },
        ...(desktop && { configDir: desktop.configDir, debuggingPort: desktop.debuggingPort }),
      }),
    );
    desktop?.start(program, { QUENBY_SERVICE: service.site });
    await stopped;
  } finally {
    for (const close of closers.reverse()) await close();
  }
}
