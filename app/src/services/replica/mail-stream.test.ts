/*
 * Runs the mail stream against invented answers and checks what reaches the database, which
 * requests are made and which callbacks fire. The list given to `follow` becomes the stream's
 * `fetchImpl`; the stream writes through the replica, and `folders()` reads the rows back
 * directly. All tests share one page, database and module, and rows stay from test to test. So the
 * first test, which compares the whole table, must stay first, while later ones look for their own
 * rows.
 */
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { replicaIn } from '../../../../testing/replica-in-process';
import type { BrowserDatabase } from '../browser-database';
import type { BrowserMailStream, connectWaitingStreams, MailStreamOptions } from './mail-stream';

let page: PageInProcess;
let database: ModelDatabase;
let replica: BrowserDatabase;
let Stream: typeof BrowserMailStream;
let comeBack: typeof connectWaitingStreams;
let running: BrowserMailStream | undefined;

beforeAll(async () => {
  page = await PageInProcess.open();
  database = new ModelDatabase(page.folder);
  replica = replicaIn(database);
  // `start()` and `stop()` call these two as plain globals, so they must exist before the first
  // stream runs.
  vi.stubGlobal('addEventListener', () => {});
  vi.stubGlobal('removeEventListener', () => {});
  ({ BrowserMailStream: Stream, connectWaitingStreams: comeBack } = await import('./mail-stream'));
});
// A stream left running would keep asking and stay in the set that `comeBack()` goes through. A
// second `stop()`, as after a 409, does no harm.
afterEach(() => running?.stop());
afterAll(async () => {
  database.close();
  await page.close();
  await removePagePrograms();
});

const folder = (id: string, cursor: number | string, more: object = {}) =>
  `${JSON.stringify({
    ...{ type: 'persist', modelClass: 'Folder', cursor },
    modelJSONs: [{ id, aid: 'a', __cls: 'Folder', role: '', path: id, ...more }],
  })}\n`;

/** Answers each request with the next text; the last one stays open. */
function follow(answers: readonly (string | number)[], options: Partial<MailStreamOptions> = {}) {
  const asked: string[] = [];
  const fetchImpl = async (url: string) => {
    // `push` returns the new length, so the first request takes `answers[0]`. Requests past the
    // list get 500, which makes the stream back off but not end.
    const answer = answers[asked.push(url) - 1] ?? 500;
    if (typeof answer === 'number') return new Response('{"oldest":"7"}', { status: answer });
    const isLast = asked.length === answers.length;
    // In two pieces, which end in the middle of a sign.
    const bytes = new TextEncoder().encode(answer);
    // In 'Möwe' the cut falls between the two bytes of ö. For plain ASCII, -1 + 1 gives 0, and the
    // cut moves to byte 5.
    const middle = bytes.findIndex(byte => byte > 127) + 1 || 5;
    return new Response(
      new ReadableStream({
        start(controller) {
          controller.enqueue(bytes.slice(0, middle));
          controller.enqueue(bytes.slice(middle));
          if (!isLast) controller.close();
        },
      }),
    );
  };
  // `start()` runs up to its first `fetchImpl` call before it returns, so that request is already
  // made when `follow` returns.
  running = new Stream({ accountId: 'a', webDb: replica, url: '/s', fetchImpl, ...options });
  return { asked, stream: running, ended: running.start() };
}

const folders = () => database.sqlite.prepare('SELECT path FROM Folder').pluck().all();

it('stores what comes, and goes on from there after an end', async () => {
  const onBackfilled = vi.fn();
  const { asked, stream } = follow(
    [`\n${folder('Möwe', 4)}\n${folder('Boot', 5)}`, folder('Steg', '6')],
    { startCursor: '3', onBackfilled },
  );
  // The second request comes 2 s after the first answer ends, hence the long limit.
  await vi.waitFor(() => expect(folders()).toEqual(['Möwe', 'Boot', 'Steg']), 10_000);
  await vi.waitFor(() => expect(stream.appliedCursor()).toBe('6'));
  expect(asked).toEqual(['/s?cursor=3&brief', '/s?cursor=5&brief']);
  expect(onBackfilled).toHaveBeenCalledOnce();
});

it('asks for short answers until one comes before its end, and again after a failure', async () => {
  const asked: string[] = [];
  const fetchImpl = async (url: string) => {
    if (asked.push(url) === 3) throw new Error('The connection is lost');
    return new Response(
      new ReadableStream({
        async start(controller) {
          controller.enqueue(new TextEncoder().encode('\n'));
          // The first has waited somewhere until it was complete.
          if (asked.length > 1) await new Promise(resolve => setTimeout(resolve, 400));
          if (asked.length < 4) controller.close();
        },
      }),
    );
  };
  follow([], { fetchImpl });
  // The first answer ends at once and proves nothing. The second pauses 400 ms, above the limit of
  // 250, so the third request drops `&brief`; its failure brings `&brief` back after 1 to 1.25 s.
  const [short, long] = ['/s?cursor=0&brief', '/s?cursor=0'];
  await vi.waitFor(() => expect(asked).toEqual([short, short, long, short]), 10_000);
});

it('connects anew for somebody who comes back after the line has died without a word', async () => {
  const signals: AbortSignal[] = [];
  const fetchImpl = (_url: string, { signal }: RequestInit) =>
    new Promise<Response>((_, reject) => {
      signals.push(signal!);
      signal!.addEventListener('abort', () => reject(signal!.reason));
    });
  follow([], { fetchImpl });
  comeBack();
  expect(signals[0]!.aborted).toBe(false);
  // No timer has gone on while the telephone slept.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 25_000);
  // Now the request counts as overdue and is aborted. The failure count is 0 again, so the next
  // request follows within 1.25 s.
  comeBack();
  clock.mockRestore();
  await vi.waitFor(() => expect(signals).toHaveLength(2), 5000);
});

it('hears that the mailbox has lost its server, which is no mail', async () => {
  const onProcessState = vi.fn();
  const onBackfilled = vi.fn();
  const state = { accountId: 'a', connectionError: true };
  const line = { type: 'persist', modelClass: 'ProcessState', modelJSONs: [state] };
  // `tellState` takes this line out, which leaves nothing to store and no backfill to announce.
  follow([`${JSON.stringify(line)}\n`], { onProcessState, onBackfilled });
  await vi.waitFor(() => expect(onProcessState).toHaveBeenCalledWith(state), 10_000);
  expect(onBackfilled).not.toHaveBeenCalled();
});

it('says when the person has lost the mailbox', async () => {
  const onGone = vi.fn();
  follow([404], { onGone });
  await vi.waitFor(() => expect(onGone).toHaveBeenCalledOnce());
});

it('leaves out an object that nobody can store, and no other', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // The line now holds null and 'neighbour'. It fails, fails again 250 ms later, is reported, and
  // is then stored piecewise.
  const bad = folder('neighbour', 8).replace('[{', '[null,{');
  const { stream } = follow([folder('one', 7) + bad + folder('two', 9)]);
  await vi.waitFor(() => expect(stream.appliedCursor()).toBe('9'), 10_000);
  expect(folders()).toEqual(expect.arrayContaining(['one', 'neighbour', 'two']));
  expect(page.reported.map(String)).toEqual([expect.stringMatching(/mail delta at cursor 8/)]);
});

it('waits while the disk is full, and loses nothing', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // The fake clock also moves with real time, so `waitFor` works while the long wait below can be
  // skipped.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const { OnlineStatusStore } = await import('../../flux/stores/online-status-store');
  let isFull = true;
  const full = {
    ...replica,
    batch: async (statements: never) => {
      if (isFull) throw new Error('SQLITE_FULL: sqlite3 result code 13: database or disk is full');
      return replica.batch(statements);
    },
  };
  const { stream } = follow([folder('late', 11)], { webDb: full });
  await vi.waitFor(() => expect(OnlineStatusStore.hasRoomOnDisk()).toBe(false));
  // The cursor advances only after storing has settled, so a new connection would ask for this
  // line again.
  expect(stream.appliedCursor()).toBe('0');
  isFull = false;
  await vi.advanceTimersByTimeAsync(11_000);
  await vi.waitFor(() => expect(stream.appliedCursor()).toBe('11'));
  expect([OnlineStatusStore.hasRoomOnDisk(), folders().includes('late')]).toEqual([true, true]);
  vi.useRealTimers();
});

it.each([
  [409, 'onCursorTooOld'],
  [401, 'onUnauthorized'],
] as const)('ends for good when the service answers %i', async (status, callback) => {
  const heard = vi.fn();
  const { asked, ended } = follow([status], { [callback]: heard });
  // `start()` resolves only once the stream is stopped; `pause()` then returns at once.
  await ended;
  expect(heard).toHaveBeenCalledOnce();
  expect(asked).toHaveLength(1);
});
