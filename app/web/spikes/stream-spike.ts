/** Proves that the inbox fills from a stream, and that a later one adds to it. */
import { rootURLForServer } from '../../src/config/service-root';
import type { MailStreamOptions } from '../../src/services/replica/mail-stream';
import { installEnvironment, openDatabaseStore } from './foundation';
import { persist, SEEDED_ACCOUNT, SeededMail } from './seeded-mail';
import { out, prove } from './verdict';
import { addStyleSheet, listedThreads, showWorkspace, startMailPackages } from './workspace';

/**
 * The length of this list is also the number of threads expected after the first read.
 */
const SUBJECTS = ['Welcome to Quenby', 'Your invoice for August', 'Re: kickoff notes'];
const LATER_SUBJECT = 'New: your backup completed';

/** Answers every question with these lines. */
const answeringWith = (lines: readonly object[]) => async () =>
  new Response(lines.map(line => `${JSON.stringify(line)}\n`).join(''), {
    headers: { 'Content-Type': 'text/event-stream' },
  });

void prove({ name: 'STREAM', record: '__STREAM_SPIKE', stackLines: 4 }, async () => {
  await installEnvironment('stream-spike', SEEDED_ACCOUNT);
  const webDb = (await openDatabaseStore())._webDb!;
  out('foundation up: AppEnv + Config + DatabaseStore (OPFS)', 'ok');
  await addStyleSheet();
  const exports = await startMailPackages();
  out('account loaded + packages activated', 'ok');

  // The models come from the exports that startMailPackages returns, so this cannot be made
  // earlier.
  const seed = new SeededMail(exports);
  // The number serves as the age in hours too: conversation 1 is the newest, and number 4, which
  // arrives last, has the oldest date.
  const conversation = (number: number, subject: string) =>
    seed.thread(number, subject, number, {
      snippet: `${subject} — streamed from the delta log…`,
      body: `<p>${subject}, delivered over the mail delta stream.</p>`,
    });
  const first = SUBJECTS.map((subject, index) => conversation(index + 1, subject));
  await showWorkspace();

  const { BrowserMailStream } = await import('../../src/services/replica/mail-stream');
  let cursor = '0';
  /** Reads what comes until then, as from the service. */
  const read = async (lines: readonly object[], options: Partial<MailStreamOptions> = {}) => {
    const from = Number(cursor);
    // answeringWith gives the same lines to every request, so the stream is stopped as soon as it
    // reports the backfill as done. The options are spread last and can replace any of the
    // settings above them.
    const stream = new BrowserMailStream({
      accountId: SEEDED_ACCOUNT.id,
      webDb,
      url: `${rootURLForServer('identity')}/mail/${SEEDED_ACCOUNT.id}/streaming`,
      fetchImpl: answeringWith(
        lines.map((line, index) => ({ ...line, cursor: `${from + index + 1}` })),
      ),
      onCursor: reached => (cursor = reached),
      onBackfilled: () => stream.stop(),
      ...options,
    });
    await stream.start();
  };

  // Threads name their folder and messages name their thread, so the lines run from folder to
  // thread to message.
  await read([
    persist('Folder', [seed.inbox.toJSON()]),
    persist(
      'Thread',
      first.map(({ thread }) => thread),
    ),
    persist(
      'Message',
      first.map(({ message }) => message),
    ),
  ]);
  out('consumed the backfill stream over HTTP (real BrowserMailStream, ndjson)', 'ok');
  const { count: backfill } = await listedThreads(SUBJECTS.length);
  const { name } = exports.FocusedPerspectiveStore.current();
  out(`after backfill: Inbox "${name}" loaded ${backfill} threads (cursor=${cursor})`);
  // Checked again because listedThreads hands back a count, which is compared here with the three
  // threads that were sent.
  if (backfill < SUBJECTS.length) {
    throw new Error(`backfill stream did not populate the Inbox (loaded ${backfill})`);
  }
  out('the Inbox rendered 3 threads from the network stream — no local seed', 'ok');

  const later = conversation(4, LATER_SUBJECT);
  const news = [persist('Thread', [later.thread]), persist('Message', [later.message])];
  // Starts where the first read ended, so that these lines follow the backfill as news on the same
  // stream.
  await read(news, { startCursor: cursor });
  const { count: afterPush } = await listedThreads(SUBJECTS.length + 1);
  out(`after live push: Inbox loaded ${afterPush} threads`);
  // The replica still holds the first three threads, so the new one must raise the count to at
  // least four.
  if (afterPush <= SUBJECTS.length) {
    throw new Error(`incremental push did not appear in the Inbox (still ${afterPush})`);
  }
  out('a thread pushed on a later stream appeared live in the Inbox (3 → 4)', 'ok');
  return {
    status: `PASS — Inbox filled from a network delta stream (backfill 3 + live push → ${afterPush})`,
    result: { backfill, afterPush },
  };
});
