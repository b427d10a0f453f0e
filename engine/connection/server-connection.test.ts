/*
 * Runs `ServerConnection` against a server made of plain objects, which has no network and room
 * for one session. The tests close that session, refuse it or let it fall silent, and then look at
 * when the connection comes back and which session does the waiting work. Where the waits are
 * long, fake timers drive both the retries and `Date.now`. Each test ends its connections, or
 * their timers would go on.
 */
import { expect, it, vi } from 'vitest';
import { AWAY_BEHIND_SERVICE } from '../error-keys';
import type { EngineLog } from '../log';
import { LoginJudge } from './login-judge';
import type { ReadingSession } from './reading-session';
import { ServerConnection, type ServerConnectionOptions } from './server-connection';

/** Has room for one connection, and refuses any other in the words of a wrong password. */
class SmallServer {
  /** What has not left the computer. */
  underWay = () => 0;
  private taken: ReadingSession | undefined;

  /**
   * An arrow function, so that tests can take it off the server and pass it on by itself.
   */
  readonly open = async (): Promise<ReadingSession> => {
    if (this.taken?.isOpen) throw Object.assign(new Error('No'), { authenticationFailed: true });
    const listeners: Array<() => void> = [];
    let isOpen = true;
    this.taken = {
      // A getter, because a copied value would still say `true` after `close`.
      get isOpen() {
        return isOpen;
      },
      whenClosed: listener => void listeners.push(listener),
      close() {
        // Set before the listeners run, since they may ask whether the session is open.
        isOpen = false;
        for (const listener of listeners) listener();
      },
      inFolder: () => Promise.reject(new Error('There is no mail here')),
      proveAlive: async () => undefined,
      traffic: async () => ({ received: 0, underWay: this.underWay() }),
    };
    return this.taken;
  };

  hangUp(): void {
    this.taken?.close();
  }
}

/**
 * The one judge is shared by the tests that spread these options.
 */
const options: Omit<ServerConnectionOptions<ReadingSession>, 'name' | 'open'> = {
  log: { write: () => undefined } as unknown as EngineLog,
  judge: new LoginJudge(),
  onUp: () => undefined,
  onDown: () => undefined,
  onRefusedLogin: () => expect.unreachable('The password is right'),
};

it('keeps nobody waiting for the reading of a mailbox where the server has room for one', async () => {
  const server = new SmallServer();
  const { open } = server;
  const first = new ServerConnection({
    ...{ ...options, open, name: 'first' },
    // Rests without end, so this connection wants to come back after a loss even when no work
    // waits.
    atRest: () => new Promise<void>(() => undefined),
  });
  const crawler = new ServerConnection({ ...options, open, name: 'crawler', standIn: first });
  await first.use('task', async () => undefined);
  // Lets the first connection finish its round of work, so that the hang-up finds it idle.
  await new Promise(setImmediate);
  server.hangUp();
  // Would hold the only place for good if the crawler connected now. It must hold back while the
  // first connection is down.
  void crawler.use('background', () => new Promise<void>(() => undefined));
  await first.use('task', async () => undefined);
  first.end();
  crawler.end();
});

it('does what waits on the next connection when this one ends between two jobs', async () => {
  const server = new SmallServer();
  const connection = new ServerConnection({ ...options, open: server.open, name: 'server' });
  // Both jobs are queued before the session opens, so one round of work would do them in turn. The
  // second has to wait for a new session once the first has closed this one.
  const sessions = await Promise.all([
    connection.use('task', async session => {
      // Nothing more is asked of it, so nobody notices.
      session.close();
      return session;
    }),
    connection.use('task', async session => session),
  ]);
  expect(sessions[1]).toMatchObject({ isOpen: true });
  connection.end();
});

it.each([
  ['within half a minute when the line is back', { code: 'ENETUNREACH' }, 30],
  [
    'as soon when the hosted service reaches the mail server again',
    { response: `NO [UNAVAILABLE] ${AWAY_BEHIND_SERVICE}` },
    30,
  ],
  ['and leaves a server alone that has no room for anybody', { response: 'Too busy' }, 400],
])('comes back %s', async (_name, failure, longest) => {
  vi.useFakeTimers();
  const tries: number[] = [];
  const open = () => {
    tries.push(Date.now() / 1000);
    return Promise.reject(Object.assign(new Error('No'), failure));
  };
  const connection = new ServerConnection({ ...options, open, name: 'server' });
  // The job stays in the queue, and without one nothing would be tried again, as this connection
  // has no `atRest`.
  void connection.use('task', async () => undefined);
  await vi.advanceTimersByTimeAsync(7_200_000);
  connection.end();
  vi.useRealTimers();
  // `slice(1)` shifts the index by one, so `tries[index]` is the try before `time`.
  const waits = tries.slice(1).map((time, index) => time - tries[index]!);
  // Waits are spread by a quarter either way: a longest wait of 20 seconds gives 15 to 25, one of
  // 300 gives 225 to 375.
  expect(Math.max(...waits)).toBeLessThan(longest);
  expect(Math.max(...waits)).toBeGreaterThan(longest / 2);
});

it('leaves a slow upload alone when somebody asks for new mail', async () => {
  vi.useFakeTimers();
  const server = new SmallServer();
  // Changes between 2000 and 2001 every four seconds while `received` stays 0, so several looks in
  // a row see nothing move before one does.
  server.underWay = () => 2000 + (Math.floor(Date.now() / 4000) % 2);
  const connection = new ServerConnection({ ...options, open: server.open, name: 'uploader' });
  let endUpload!: () => void;
  const upload = connection.once('task', async session => {
    await new Promise<void>(resolve => (endUpload = resolve));
    return session.isOpen;
  });
  // Lets the upload begin, so that `wake` watches the traffic instead of queuing a proof behind
  // it.
  await vi.advanceTimersByTimeAsync(0);
  void connection.wake();
  await vi.advanceTimersByTimeAsync(60_000);
  endUpload();
  expect(await upload).toBe(true);
  connection.end();
  vi.useRealTimers();
});

it('soon does on another connection what is asked of one that has died at rest', async () => {
  vi.useFakeTimers();
  const { open } = new SmallServer();
  const atRest = async () => undefined;
  const connection = new ServerConnection({ ...options, open, atRest, name: 'server' });
  await connection.use('task', async () => undefined);
  // Long enough for the rest that begins after 300 milliseconds. Without a rest before it, the
  // next job would not be watched for silence.
  await vi.advanceTimersByTimeAsync(1000);
  let tries = 0;
  const whenLost = (session: ReadingSession) =>
    new Promise<void>((_resolve, reject) => session.whenClosed(() => reject(new Error('Closed'))));
  // The first run hangs until its session is closed, and the second ends at once.
  const work = connection.use('task', async session => {
    if (tries++ === 0) await whenLost(session);
  });
  // Twenty silent looks, a second apart, close the session, and the next try follows within 1.25
  // seconds, so about 21 of the 30 seconds are needed.
  await vi.advanceTimersByTimeAsync(30_000);
  connection.end();
  vi.useRealTimers();
  await work;
  expect(tries).toBe(2);
});
