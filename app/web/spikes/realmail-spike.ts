/** Proves that lines which the sync engine has written once make an inbox. */
import { installEnvironment, openDatabaseStore } from './foundation';
import { countMail, judgeInbox, REAL_ACCOUNT } from './real-mail';
import { lookUntil, out, prove } from './verdict';
import { addStyleSheet, listedThreads, showWorkspace, startMailPackages } from './workspace';

/**
 * At most 150 looks, with a pause of 100 between them.
 */
const LOOKS = { every: 100, times: 150 };

void prove({ name: 'REALMAIL', record: '__REALMAIL_SPIKE', stackLines: 4 }, async () => {
  await installEnvironment('realmail-spike', REAL_ACCOUNT);
  const webDb = (await openDatabaseStore())._webDb!;
  out('foundation up: AppEnv + Config + DatabaseStore (OPFS)', 'ok');
  await addStyleSheet();
  const { FocusedPerspectiveStore } = await startMailPackages();
  out(`account (${REAL_ACCOUNT.emailAddress}) + packages activated`, 'ok');
  await showWorkspace();

  const { BrowserMailStream } = await import('../../src/services/replica/mail-stream');
  // The address is a file beside the page, read by the same class that reads a live stream, so the
  // lines take the same way into the replica.
  const stream = new BrowserMailStream({
    accountId: REAL_ACCOUNT.id,
    webDb,
    url: new URL('realmail.ndjson', document.baseURI).href,
    fetchImpl: (url, options) => fetch(url, options),
  });
  // Not awaited: the count below is repeated while the lines are being written. It waits for three
  // messages because judgeInbox fails with fewer than three threads.
  void stream.start();
  const mail = await lookUntil(
    () => countMail(webDb),
    ({ msgs }) => msgs >= 3,
    LOOKS,
  );
  // The file has no end to be told of: asked again, it would bring the same lines.
  stream.stop();
  out(
    `applied real engine deltas: ${mail.folders} folders, ${mail.msgs} messages written to the replica`,
    'ok',
  );
  const name = FocusedPerspectiveStore.current().name ?? '';
  // The threads are listed after the stream has stopped, so the inbox is judged by what already
  // lies in the replica. The count in mail is the one from before the stop.
  const verdict = judgeInbox(await listedThreads(3), mail, name);
  out('real IMAP mail — synced by the real engine — rendered in the browser Inbox', 'ok');
  return verdict;
});
