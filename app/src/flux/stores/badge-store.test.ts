import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mailChangesIn, type MailChanges } from '../../../../testing/mail-changes';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';

const MODE = 'core.notifications.countBadge';

let page: PageInProcess;
let mail: MailChanges;
let database: ModelDatabase;
let Store: typeof import('./badge-store').BadgeStore;

/** Two accounts, of which the first one is in view. */
async function open(windowType?: string) {
  vi.resetModules();
  const account = (id: string) => ({ id, emailAddress: `${id}@example.org`, __cls: 'Account' });
  page = await PageInProcess.open({
    windowType,
    settings: {
      accounts: ['ann', 'ben'].map(account),
      'core.workspace.unifiedAccountIds': ['ann'],
    },
  });
  stubDocument();
  const { CommandRegistry } = await import('../../registries/command-registry');
  Object.assign(AppEnv, { commands: new CommandRegistry(), savedState: {} });
  database = new ModelDatabase(page.folder);
  mail = await mailChangesIn(page);
  ({ BadgeStore: Store } = await import('./badge-store'));
  const { Folder } = await import('../models/folder');
  mail.persist(
    ...['ann', 'ben'].map(id => new Folder({ id, accountId: id, path: 'INBOX', role: 'inbox' })),
  );
}
beforeEach(() => open());
afterEach(close);
afterAll(removePagePrograms);

async function close() {
  mail.close();
  database.close();
  await page.close();
}

async function count(inboxes: Readonly<Record<string, readonly [unread: number, total: number]>>) {
  const { Thread } = await import('../models/thread');
  for (const [id, counts] of Object.entries(inboxes)) {
    database.sqlite
      .prepare('REPLACE INTO `ThreadCounts` (categoryId, unread, total) VALUES (?, ?, ?)')
      .run(id, ...counts);
  }
  mail.persist(new Thread({ id: 't', accountId: 'ann', folders: [], labels: [] }));
}
const badges = () =>
  page.sent.filter(([name]) => name === 'set-badge-value').map(([, text]) => text);
const shows = (text: string) => eventually(() => expect(badges().at(-1)).toBe(text));

it('shows what is in the inbox in view, or in all of them', async () => {
  const changes = vi.fn();
  Store.listen(changes);
  expect([Store.unread(), Store.total(), badges()]).toEqual([0, 0, ['']]);
  await count({ ann: [3, 8], ben: [1000, 1000] });
  await shows('3');
  expect([Store.unread(), Store.total()]).toEqual([3, 8]);
  page.config.set('core.notifications.countBadgeAllAccounts', true);
  await shows('999+');
  expect(changes).toHaveBeenCalledTimes(2);
});

it('follows the setting at once', async () => {
  await count({ ann: [3, 8] });
  await shows('3');
  page.config.set(MODE, 'total');
  await shows('8');
  page.config.set(MODE, 'hide');
  await shows('');
  const { length } = badges();
  await count({ ann: [4, 9] });
  await eventually(() => expect(Store.total()).toBe(9));
  expect(badges()).toHaveLength(length);
  page.config.set(MODE, 'unread');
  await shows('4');
});

it('leaves the icon alone in other windows', async () => {
  await close();
  await open('composer');
  expect(badges()).toEqual([]);
});
