import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startMailServer, type MailServer } from '../mail-server';
import { fillGmail, fillMailbox } from '../mailbox/mailbox';
import { compose } from '../mailbox/mime';
import { picture, pictureCount } from '../mailbox/pictures';
import { parentsAccount, trialAccounts } from './accounts';
import { familyLetters } from './family-letters';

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
  const server = await startMailServer({
    accounts: [...trialAccounts, parentsAccount],
    ...(isGmail && { gmail: {} }),
  });
  const pictures = await servePictures();
  for (const [seed, { email, life }] of trialAccounts.entries()) {
    const mail = { email, life, messages: seed === 0 ? messages : 400, seed, pictures };
    if (server.gmail) fillGmail(server.gmail.mailbox(email), mail);
    else fillMailbox(server.mailbox(email), mail);
  }
  for (const letter of familyLetters(new Date())) {
    for (const { email } of letter.to) server.deliver(email, compose(letter));
  }
  const { up, down } = server.imap.network;
  up.bytesPerSecond = down.bytesPerSecond = (megabits * 1_000_000) / 8;
  return server;
}

/** What newsletters show to those who want to see it. Gives its address; it ends with this process. */
async function servePictures(): Promise<string> {
  const server = createServer(({ url = '' }, response) => {
    const content = picture(url.charCodeAt(1) % pictureCount);
    response.setHeader('Content-Type', 'image/png').end(content);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  server.unref();
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
