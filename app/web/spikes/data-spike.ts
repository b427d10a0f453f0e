/** Proves that mail which is written into the replica appears in the list and the reading pane. */
import { installEnvironment, openDatabaseStore } from './foundation';
import { persist, SEEDED_ACCOUNT, SeededMail } from './seeded-mail';
import { lookUntil, out, prove } from './verdict';
import {
  addStyleSheet,
  listedThreads,
  quoted,
  showWorkspace,
  startMailPackages,
} from './workspace';

/**
 * The first of these is also the thread that is opened in the reading pane at the end.
 */
const SUBJECTS = ['Welcome to Quenby', 'Your invoice for August', 'Re: project kickoff notes'];

void prove({ name: 'DATA', record: '__DATA_SPIKE', stackLines: 4 }, async () => {
  await installEnvironment('data-spike', SEEDED_ACCOUNT);
  const { _webDb } = await openDatabaseStore();
  const webDb = _webDb!;
  out('foundation up: AppEnv + Config + DatabaseStore (OPFS, schema created)', 'ok');
  await addStyleSheet();
  out('precompiled app CSS injected', 'ok');

  // Loaded here because an import at the top would run before the environment is installed.
  const { AccountStore } = await import('../../src/flux/stores/account-store');
  const accounts = AccountStore.accounts();
  if (accounts.length !== 1) {
    throw new Error(`account not loaded from config (got ${accounts.length})`);
  }
  out(`account loaded: ${accounts[0]!.emailAddress}`, 'ok');
  const exports = await startMailPackages();
  out('account-sidebar + thread-list + message-list activated', 'ok');

  // The seed is built from the exports that `startMailPackages` gives back, so the packages have
  // to be started first.
  const seed = new SeededMail(exports);
  const seeded = SUBJECTS.map((subject, index) =>
    seed.thread(index + 1, subject, index, {
      snippet: `${subject} — this is a seeded preview message body…`,
      body: `<p>Hello — this is <b>${subject}</b>, a seeded message proving the reading pane renders real content.</p>`,
    }),
  );
  const { applyDrovanDeltas } = await import('../../src/services/replica/replica-writer');
  // Folder, threads and messages go in with one call, through the same writer that the bootstrap
  // spike uses for its live probe, and before the workspace is shown.
  await applyDrovanDeltas(webDb, [
    persist('Folder', [seed.inbox.toJSON()]),
    persist(
      'Thread',
      seeded.map(({ thread }) => thread),
    ),
    persist(
      'Message',
      seeded.map(({ message }) => message),
    ),
  ]);
  // Each query must name its count `n`. COUNT without grouping gives one row even for an empty
  // table, so the first row is there.
  const countOf = async (sql: string) => Number((await webDb.all(sql))[0]!['n']);
  const threads = await countOf('SELECT COUNT(*) AS n FROM Thread');
  const joins = await countOf('SELECT COUNT(*) AS n FROM ThreadCategory');
  out(`wrote replica: Thread rows=${threads}, ThreadCategory join rows=${joins}`, 'ok');

  await showWorkspace();
  out('SheetContainer rendered — waiting for the store cascade…', 'ok');
  const { count: loaded, subjects } = await listedThreads(SUBJECTS.length);
  // Only reported, never checked: the verdict rests on what the list has loaded, not on how many
  // rows are drawn.
  const domRows = document.querySelectorAll('.thread-list .list-item').length;
  const { name } = exports.FocusedPerspectiveStore.current();
  // Asks the replica directly for what the Inbox should hold. If the list stays short while this
  // says 3, the mail was written properly and the fault lies between the store and the list; if
  // this is short too, it lies in the writing.
  const matched = await countOf(
    `SELECT COUNT(*) AS n FROM Thread JOIN ThreadCategory USING (id)
      WHERE ThreadCategory.value = 'f-inbox-1' AND Thread.inAllMail = 1`,
  );
  out(`focused perspective: "${name}", Inbox SQL matched ${matched} threads`);
  // More threads than were seeded are accepted, fewer are not.
  if (loaded < SUBJECTS.length) {
    const facts = `dataSource.count=${loaded}, SQL=${matched}, perspective="${name}", DOM rows=${domRows}`;
    throw new Error(`Inbox thread list did not load the threads (${facts})`);
  }
  out(
    `the Inbox thread list loaded ${loaded} real threads (SQL confirms ${matched}); DOM rows=${domRows}`,
    'ok',
  );
  // One seeded subject in the list is enough to pass; the line below names those that were found.
  const found = SUBJECTS.filter(subject => subjects.includes(subject));
  if (found.length === 0) {
    throw new Error(`seeded subjects not in the loaded list (got: ${subjects.join(' | ')})`);
  }
  out(`real thread subjects in the Inbox list: ${quoted(found)}`, 'ok');

  // The seed holds plain data, while the focus is given a `Thread` model made from it.
  const item = new exports.Thread(seeded[0]!.thread as object);
  exports.Actions.setFocus({ collection: 'thread', item });
  // The body appears some time after the focus is set, so it is looked for repeatedly: 25 looks
  // 400 ms apart come to about ten seconds.
  const isShown = await lookUntil(showsBody, Boolean, { every: 400, times: 25 });
  const items = document.querySelectorAll('.message-item-wrap, .message-item-area').length;
  if (!isShown) {
    const frames = document.querySelectorAll('iframe').length;
    throw new Error(
      `reading pane did not render the message body (message items=${items}, iframes=${frames})`,
    );
  }
  out(
    `focusing a thread rendered its message in the reading pane (${items} message item(s), body in EmailFrame)`,
    'ok',
  );
  return {
    status: `PASS — real mail from the replica: ${loaded} Inbox threads + the reading pane`,
    result: { loaded, domRows, bodyShown: true },
  };
});

/**
 * The words looked for stand only in the seeded body, not in the snippet, which says "seeded
 * preview message body". A preview can therefore not pass for the opened message. A frame whose
 * document is missing or out of reach gives undefined and counts as not showing it.
 */
function showsBody(): boolean {
  return [...document.querySelectorAll('iframe')].some(frame =>
    frame.contentDocument?.body?.textContent?.includes('seeded message proving'),
  );
}
