/** Proves that the inbox fills from the stream of changes of a real mailbox. */
import { installEnvironment, openDatabaseStore } from './foundation';
import { countMail, judgeInbox, REAL_ACCOUNT } from './real-mail';
import { out, prove } from './verdict';
import { addStyleSheet, listedThreads, showWorkspace, startMailPackages } from './workspace';

const LOOKS = 40;

void prove({ name: 'LIVE', record: '__LIVE_SPIKE', stackLines: 4 }, async () => {
  await installEnvironment('live-spike', REAL_ACCOUNT);
  // The stream below writes straight into the database that the store has opened, so the inbox and
  // the count read what it wrote.
  const webDb = (await openDatabaseStore())._webDb!;
  out('foundation up: AppEnv + Config + DatabaseStore (OPFS)', 'ok');
  await addStyleSheet();
  const { FocusedPerspectiveStore } = await startMailPackages();
  out(`account (${REAL_ACCOUNT.emailAddress}) + packages activated`, 'ok');
  await showWorkspace();

  const { BrowserMailStream } = await import('../../src/services/replica/mail-stream');
  const stream = new BrowserMailStream({
    accountId: REAL_ACCOUNT.id,
    webDb,
    url: new URL(`/mail/${REAL_ACCOUNT.id}/streaming`, document.baseURI).href,
    // The arrow function calls fetch on its own. Called as a method of another object, the
    // browser's fetch throws an illegal invocation error.
    fetchImpl: (url, options) => fetch(url, options),
  });
  // Started once the workspace is on the page, so deltas reach an inbox that is already shown. It
  // is not awaited, because the looking below must happen while it reads.
  void stream.start();
  out('opened the live supervisor stream — waiting for deltas to arrive…', 'ok');
  const threads = await listedThreads(3, LOOKS);
  // Counted after the threads are listed, while the stream is still open, so the numbers are those
  // of this moment.
  const mail = await countMail(webDb);
  out(
    `live deltas applied: ${mail.folders} folders, ${mail.msgs} messages written to the replica`,
    'ok',
  );
  const verdict = judgeInbox(threads, mail, FocusedPerspectiveStore.current().name ?? '');
  stream.stop();
  out('LIVE stream from the supervisor rendered a real Inbox in the browser', 'ok');
  return verdict;
});
