/*
 * Starts a mail server and fills it before it is handed to the caller, who has to stop it.
 * Generated mail for the trial accounts comes first, then the handmade letters, each put into the
 * mailbox it is meant for. The generated mail is given the address of a small picture server,
 * which therefore has to listen before the filling begins.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startMailServer, type MailServer } from '../mail-server';
import { sender } from '../mailbox/bulk-mail';
import { fillGmail, fillMailbox } from '../mailbox/mailbox';
import { compose } from '../mailbox/mime';
import { picture, pictureCount } from '../mailbox/pictures';
import { parentsAccount, trialAccounts } from './accounts';
import { cases } from './cases';
import { certifiedLetter } from './certified-letter';
import { familyLetters } from './family-letters';
import { lettersFromAbroad } from './letters-from-abroad';
import { lettersToAliases } from './letters-to-aliases';
import { photoLetters } from './photo-letters';
import { programsLetters } from './programs-letters';

export interface TrialMail {
  /** How many messages the first account has. */
  readonly messages: number;
  /** Both accounts are at Gmail. */
  readonly isGmail?: boolean;
  /** Of the line to the mail server, in each direction. Otherwise as fast as the machine. */
  readonly megabits?: number;
}

/** A private mail server with the mail of all accounts. */
export async function startTrialMail({
  messages,
  isGmail,
  megabits = Infinity,
}: TrialMail): Promise<MailServer> {
  // Spreading `false` or `undefined` adds no key, so `gmail` is set only when it was asked for.
  const server = await startMailServer({
    accounts: [...trialAccounts, parentsAccount],
    ...(isGmail && { gmail: {} }),
  });
  const pictures = await servePictures();
  for (const [seed, { email, life }] of trialAccounts.entries()) {
    // Only the first account gets the number asked for, the others 400. The place in the list is
    // also the seed.
    const mail = { email, life, messages: seed === 0 ? messages : 400, seed, pictures };
    if (server.gmail) fillGmail(server.gmail.mailbox(email), mail);
    else fillMailbox(server.mailbox(email), mail);
  }
  const now = new Date();
  // A letter to three people is delivered three times, once to each address.
  for (const letter of familyLetters(now)) {
    for (const { email } of letter.to) server.deliver(email, compose(letter));
  }
  // Taken by position, so the first two trial accounts have to stay hers.
  const [nora, noraAtWork] = trialAccounts.map(({ email }) => sender({ name: 'Nora Lind', email }));
  const toNora = [photoLetters, lettersFromAbroad, programsLetters, lettersToAliases];
  for (const letter of toNora.flatMap(letters => letters(nora!, now))) {
    server.deliver(nora!.email, compose(letter), 'INBOX', { date: letter.date });
  }
  const certified = certifiedLetter(noraAtWork!, now);
  server.deliver(noraAtWork!.email, compose(certified), 'INBOX', { date: certified.date });
  for (const { folder, letter } of cases(noraAtWork!, now)) {
    // At Gmail the folder is created before the letter goes into it. Elsewhere this line does
    // nothing.
    server.gmail?.mailbox(noraAtWork!.email).create(folder);
    server.deliver(noraAtWork!.email, compose(letter), folder, { date: letter.date });
  }
  const { up, down } = server.imap.network;
  // From megabits to bytes: 8 become 1,000,000 a second, and `Infinity` stays as it is.
  up.bytesPerSecond = down.bytesPerSecond = (megabits * 1_000_000) / 8;
  return server;
}

/** What newsletters show to those who want to see it. Gives its address; it ends with this process. */
async function servePictures(): Promise<string> {
  const server = createServer(({ url = '' }, response) => {
    // The first character after the slash picks the picture, so one address shows the same picture
    // each time.
    const content = picture(url.charCodeAt(1) % pictureCount);
    response.setHeader('Content-Type', 'image/png').end(content);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  // Nobody closes this server, so it must not keep the process alive.
  server.unref();
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
