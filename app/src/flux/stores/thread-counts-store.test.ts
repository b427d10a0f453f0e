/*
 * Checks the counts store against a database in the page's own folder. Rows are written straight
 * into the table, which tells nobody; the store reads them again when a conversation is persisted
 * through the mail helper. Modules are loaded anew for each test, because the store decides in its
 * constructor whether its window listens at all.
 */
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mailChangesIn, type MailChanges } from '../../../../testing/mail-changes';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';

let page: PageInProcess;
let mail: MailChanges;
let database: ModelDatabase;
let Store: typeof import('./thread-counts-store').ThreadCountsStore;

async function open(windowType?: string) {
  vi.resetModules();
  page = await PageInProcess.open({ windowType });
  database = new ModelDatabase(page.folder);
  // The row has to be there before the import, since the store asks for its first read while it is
  // constructed.
  count('inbox', 3, 8);
  ({ ThreadCountsStore: Store } = await import('./thread-counts-store'));
  mail = await mailChangesIn(page);
}
async function close() {
  mail.close();
  database.close();
  await page.close();
}
beforeEach(() => open());
afterEach(close);
afterAll(removePagePrograms);

/** As the sync engine does. */
const count = (categoryId: string, unread: number, total: number) =>
  database.sqlite
    .prepare('REPLACE INTO `ThreadCounts` (categoryId, unread, total) VALUES (?, ?, ?)')
    .run(categoryId, unread, total);

const unread = () => Store.unreadCountForCategoryId('inbox');

it('follows the conversations, and tells when a count has changed', async () => {
  const { Thread } = await import('../models/thread');
  const changes = vi.fn();
  Store.listen(changes);
  await eventually(() =>
    expect([unread(), Store.totalCountForCategoryId('inbox')]).toEqual([3, 8]),
  );
  expect(Store.unreadCountForCategoryId('unknown')).toBeUndefined();

  const change = () =>
    mail.persist(new Thread({ id: 't', accountId: 'a', folders: [], labels: [] }));
  change();
  change();
  count('inbox', 0, 8);
  change();
  await eventually(() => expect(unread()).toBe(0));
  // One notice for 3 of 8 and one for 0 of 8: a read that finds the same counts triggers nothing.
  expect(changes).toHaveBeenCalledTimes(2);
});

it('is silent in other windows', async () => {
  // The main window that beforeEach opened has to go first, as afterEach closes just the latest
  // page.
  await close();
  await open('composer');
  await new Promise(resolve => setTimeout(resolve, 100));
  expect(unread()).toBeUndefined();
});
