/*
 * Tests an IMAP session against a tiny scripted server on this computer. The server answers a
 * command line with a canned text and a tagged ending; for FETCH both come from variables that a
 * test sets before it asks, because the server reads them when the command arrives. This way the
 * tests can send answers that a proper mail server would hardly give, and see what the session
 * makes of them and whether it stays open.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo, type Server } from 'node:net';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { EngineLog } from '../log';
import { ImapSession } from './imap-session';
import type { OpenFolder } from './open-folder';
import { ServerRefusal } from './server-refusal';

/** What the server says to each command before "OK". */
const ANSWERS: Readonly<Record<string, string>> = {
  CAPABILITY: '* CAPABILITY IMAP4rev1 ENABLE CONDSTORE QRESYNC',
  ENABLE: '* ENABLED CONDSTORE QRESYNC',
  SELECT: '* 2 EXISTS\r\n* OK [UIDVALIDITY 1]\r\n* OK [UIDNEXT 9]\r\n* OK [HIGHESTMODSEQ 5]',
};

let server: Server;
let session: ImapSession;
let answerToFetch: string;
/** Come before the other one, each once. */
let firstAnswersToFetch: string[];
let endOfFetch: string;

beforeEach(async () => {
  endOfFetch = 'OK Done';
  firstAnswersToFetch = [];
  server = createServer(socket => {
    socket.on('error', () => undefined);
    socket.write('* OK Ready\r\n');
    createInterface({ input: socket }).on('line', line => {
      // In "7 UID FETCH 3 (FLAGS)" the third word is FETCH, so the scripted answer is sent. A
      // command without an entry in `ANSWERS` gets a bare OK.
      const [tag, command = '', next] = line.split(' ');
      const [answer, end] =
        next === 'FETCH'
          ? [firstAnswersToFetch.shift() ?? answerToFetch, endOfFetch]
          : [ANSWERS[command], 'OK Done'];
      socket.write(`${answer ? `${answer}\r\n` : ''}${tag} ${end}\r\n`);
    });
  });
  // Port 0 lets the system choose a free one, which can be read once the server is listening.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const login = { host: '127.0.0.1', port, username: 'ann', password: 'secret' };
  session = await ImapSession.open(
    { ...login, security: 'none', allowsUnprovenCertificate: false },
    { log: { write: () => undefined } as unknown as EngineLog, name: 'test', verbose: false },
  );
});
afterEach(() => {
  session.close();
  server.close();
});

// The first range reaches up to the highest UID there can be, 2^32 - 1, so listing its numbers
// would take billions of entries. The second names 3 again, which must not appear twice.
it('misses known messages only, whatever numbers the server names', async () => {
  answerToFetch = '* VANISHED (EARLIER) 1:4294967295\r\n* VANISHED (EARLIER) 3:5';
  const changes = session.inFolder('INBOX', open => open.changesSince('4', () => [3, 8]));
  expect((await changes).vanished).toEqual([3, 8]);
});

it.each([
  // The second time without a UID, as servers do that offer no QRESYNC.
  [
    'after another question',
    '* 1 FETCH (UID 3 FLAGS () MODSEQ (6))\r\n* 1 FETCH (FLAGS (\\Seen) MODSEQ (7))',
  ],
  [
    'at once',
    '* 1 FETCH (UID 3 FLAGS () MODSEQ (6))\r\n* 1 FETCH (UID 3 FLAGS (\\Seen) MODSEQ (7))',
  ],
])('learns %s of a mark that is set during the answer', async (_name, answer) => {
  // Used up by the first FETCH; another one gets `answerToFetch`. Without a UID the second line
  // doesn't say which message it means, so the session has to ask again.
  firstAnswersToFetch = [answer];
  answerToFetch = '* 1 FETCH (UID 3 FLAGS (\\Seen) MODSEQ (7))';
  const changes = await session.inFolder('INBOX', open => open.changesSince('5', () => []));
  expect(changes.flags).toEqual([{ uid: 3, flags: new Set(['\\Seen']) }]);
  // Higher than the 5 that SELECT names: it has to come from the answers to FETCH.
  expect(changes.highestModseq).toBe('7');
});

// Whatever follows the announcement, even the tagged OK, would count as content until 900 MB have
// come. The session can't find its way back to the next answer, so it has to close.
it('hangs up on a server that announces more than it was asked for', async () => {
  answerToFetch = '* 1 FETCH (UID 3 BODY[1] {900000000}';
  const slice = session.inFolder('INBOX', open => open.slice(3, '1', 0, 1000));
  await expect(slice).rejects.toThrow();
  expect(session.isOpen).toBe(false);
});

it.each<[string, (open: OpenFolder) => Promise<unknown>]>([
  ['many messages', open => open.flags([3, 8])],
  ['changes', open => open.changesSince('4', () => [3, 8])],
  ['a part', open => open.slice(3, '1', 0, 1000)],
  ['a whole message', async open => text((await open.download(3))!)],
])('knows a refusal when it asks for %s', async (_name, ask) => {
  // Data comes before the refusal, and must not pass for a complete answer.
  answerToFetch = '* 1 FETCH (UID 3 FLAGS ())';
  endOfFetch = 'NO Disk trouble';
  // If `ask` succeeded, its result would land in `error` and fail the next check.
  const error = await session.inFolder('INBOX', ask).catch((reason: unknown) => reason);
  expect(error).toBeInstanceOf(ServerRefusal);
  expect(error).toMatchObject({ response: 'Disk trouble' });
  expect(session.isOpen).toBe(true);
});
