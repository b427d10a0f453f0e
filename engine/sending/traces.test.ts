import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { MESSAGE_ID_DOMAIN } from '../../app/src/config/service-addresses';
import { clientDraft } from '../../testing/client-draft';
import { letter } from '../../testing/engine-bed';
import { startMailServer, type MailServer } from '../../testing/mail-server';
import { ImapSession } from '../connection/imap-session';
import type { DraftCopy } from '../drafts/stored-drafts';
import type { Engine } from '../engine';
import type { WrittenDraft } from './said-elsewhere';
import { verdictFromServer } from './traces';

const FOLDERS = { drafts: 'Drafts', sent: 'Sent', trash: 'Trash' } as const;
const LONG = 'Dear Ben, the fence needs a new gate.';
const SHORT = 'Thanks, more tomorrow.';

let server: MailServer;
let session: ImapSession;
beforeAll(async () => {
  server = await startMailServer();
  const { host, port } = server.imap;
  const [{ email: username, password }] = server.accounts;
  session = await ImapSession.open(
    { host, port, username, password, security: 'none', allowsUnprovenCertificate: false },
    { log: { write() {} }, name: 'test', verbose: false },
  );
});
afterAll(async () => {
  session.close();
  await server.stop();
});

/** Where the draft lay. What comes there next has the following number. */
let copy: DraftCopy;
beforeEach(async () => {
  for (const path of Object.values(FOLDERS)) {
    await session.inFolder(path, async open => open.remove(await open.uids()));
  }
  const { uid = 0 } = await bring('Drafts', here('draft'), LONG);
  copy = await session.inFolder('Drafts', async ({ path, uidValidity }) => ({
    ...{ path, uidValidity, uid },
  }));
  await session.inFolder('Drafts', open => open.remove([uid]));
});

const onTelephone = (id: string) => `${id}@telephone.example`;
const here = (id: string) => `${id}@${MESSAGE_ID_DOMAIN}`;

function bring(folder: string, messageId: string, text: string, ...more: readonly string[]) {
  const names = ['From: ann@example.org', 'To: ben@example.org', `Message-ID: <${messageId}>`];
  return session.append(
    folder,
    Buffer.from(letter('Fence', { headers: [...names, ...more], text })),
    [],
  );
}

/** A scheduled draft is gone from the server. */
async function judge() {
  const fields = { headerMessageId: here('draft'), subject: 'Fence', body: '' };
  const draft = clientDraft('a', fields) as unknown as WrittenDraft;
  const engine = {
    folders: { withRole: (role: keyof typeof FOLDERS) => ({ path: FOLDERS[role] }) },
    server: { use: <T>(_: string, work: (open: ImapSession) => Promise<T>) => work(session) },
    ...{ sentMail: { isSent: () => false }, store: { messagesNamed: () => [] } },
  } as unknown as Engine;
  const decided = { copies: [copy], wasThere: true, wasWhole: true, at: Date.now() };
  return verdictFromServer(engine, draft, decided);
}

const corrected = () => bring('Drafts', onTelephone('corrected'), `${LONG} Soon.`);

it.each<[string, () => Promise<unknown>, unknown]>([
  [
    'sent a short answer from here, and corrected it on the telephone',
    async () => {
      await bring('Sent', here('short'), SHORT);
      await corrected();
    },
    'replaced',
  ],
  [
    'sent a short answer from the telephone, and corrected it there',
    async () => {
      await bring('Sent', onTelephone('short'), SHORT);
      await corrected();
    },
    'replaced',
  ],
  [
    'sent it from the telephone, which has left its draft lying',
    async () => {
      await corrected();
      await bring('Sent', onTelephone('sent'), `${LONG} Soon.`);
    },
    { is: 'dealt with' },
  ],
  [
    'sent more than that from the telephone, and gone back to it there',
    async () => {
      await bring('Sent', onTelephone('sent'), `${LONG} Soon. And a lock.`);
      // The server counts whole seconds.
      await new Promise(resolve => setTimeout(resolve, 1100));
      await corrected();
    },
    'replaced',
  ],
  ['deleted it and began another', () => bring('Drafts', here('other'), SHORT), 'lost'],
  ['deleted it after a short answer', () => bring('Sent', here('short'), SHORT), 'lost'],
  [
    'deleted it and taken that back',
    () => {
      const stays = `X-Quenby-Send-Later: none 1 0123abcd <${here('restored')}>`;
      return bring('Drafts', here('restored'), LONG, stays);
    },
    'replaced',
  ],
])('knows what has become of a draft when somebody has %s', async (_, others, expected) => {
  await others();
  const replaced = { is: 'gone', replacedBy: [copy.uid + 1] };
  expect(await judge()).toEqual(expected === 'replaced' ? replaced : expected);
});
