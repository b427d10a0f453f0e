import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DataFolder } from '../../service/data-folder';
import { Mailboxes } from '../../service/mailboxes/mailboxes';
import { SecretBox } from '../../service/secrets';
import { ServiceDatabase } from '../../service/service-database';
import { DavServer } from '../dav-server';
import type { TestAccount } from '../mail-server';
import { findServicePort, ServiceProgram } from '../service-program';
import { brother, parentsAccount, trialAccounts } from './accounts';
import { fillCalendars } from './calendars';
import type { TrialOptions } from './trial';
import { prepareTrialDesktop, type Closers } from './trial-client';
import { startTrialMail } from './trial-mail';

/**
 * Runs the hosted service on a private mail server, with two people who share one of three mailboxes. Prints one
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

    const dav = await DavServer.start(trialAccounts);
    closers.push(() => dav.stop());
    await fillCalendars(dav);
    const [person] = trialAccounts;
    await service.addPerson(person, 'Nora Lind');
    for (const account of trialAccounts) await service.addMailbox(server, account, person.email);
    addCalendars(dataFolder, dav.url);
    await service.addPerson(brother, 'Jonas Lind');
    await service.addMailbox(server, parentsAccount, person.email);
    await service.run(['mailbox', parentsAccount.email, '--for', brother.email], '');
    await service.start();
    closers.push(() => service.stop());

    const desktop = process.env.DISPLAY ? await prepareTrialDesktop(server, closers) : undefined;
    const { imap, smtp } = server;
    const login = ({ email, password }: TestAccount) => ({ email, password });
    console.log(
      JSON.stringify({
        site: service.site,
        person: login(person),
        brother: login(brother),
        mailboxes: [...trialAccounts, parentsAccount].map(login),
        imap: { host: imap.host, port: imap.port },
        smtp: { host: smtp.host, port: smtp.port },
        dav: dav.url,
        ...(desktop && { configDir: desktop.configDir, debuggingPort: desktop.debuggingPort }),
      }),
    );
    desktop?.start(program, { QUENBY_SERVICE: service.site });
    await stopped;
  } finally {
    for (const close of closers.reverse()) await close();
  }
}

/** The service finds calendars by the mailbox's domain, and those of the trial are no real ones. */
function addCalendars(dataFolder: string, url: string): void {
  const folder = new DataFolder(dataFolder);
  const database = ServiceDatabase.open(folder);
  const mailboxes = new Mailboxes(database, new SecretBox(folder.passwordKey(false)));
  for (const mailbox of mailboxes.all()) {
    const settings = { ...mailboxes.settingsOf(mailbox.id), dav_url: url };
    mailboxes.save({ ...mailbox, settings });
  }
  database.close();
}
