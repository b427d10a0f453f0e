/*
 * Covers what a thread works out from its own data, namely its categories, their order in a row
 * and its link, and how it reads its messages from a database made for the test.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { ModelDatabase } from '../../../../testing/model-database';
import { Folder } from './folder';
import { Label } from './label';
import { Message } from './message';
import { registerModelClasses } from './model-classes';
import { Thread } from './thread';

beforeAll(() => {
  registerModelClasses();
  // Every setting reads as true, whatever its key.
  vi.stubGlobal('AppEnv', { config: { get: () => true } });
});
afterAll(() => void vi.unstubAllGlobals());

describe('Thread', () => {
  it('takes its categories from its folders and labels, whatever the JSON says', () => {
    const thread = new Thread({
      id: 't1',
      aid: 'a1',
      folders: [{ id: 'f1', role: 'inbox', __cls: 'Folder' }],
      labels: [{ id: 'l1', path: 'Receipts', __cls: 'Label' }],
      categories: [{ id: 'x', __cls: 'Folder' }],
      participants: [{ email: 'ann@example.org', __cls: 'Contact' }],
      __cls: 'Thread',
    });
    // `x` is gone because the setter for `categories` ignores what it is given; folders come
    // before labels.
    expect(thread.categories.map(category => category.id)).toEqual(['f1', 'l1']);
    // The participant's JSON has no account, so `fromJSON` hands down the thread's own.
    expect(thread.participants[0]!.accountId).toBe('a1');
    const { categories } = thread.toJSON() as { categories: { id: string }[] };
    expect(categories.map(category => category.id)).toEqual(['f1', 'l1']);
    expect(thread.matches([Thread.attributes.categories.contains('l1')])).toBe(true);
  });

  it('shows "important" first, then the standard categories, then the others by name', () => {
    const label = (role: string, path = role) => new Label({ role, path });
    const thread = new Thread({
      folders: [new Folder({ role: 'all', path: 'All' })],
      labels: [
        label('', 'Work'),
        label('', 'Ärzte'),
        label('trash'),
        label('inbox'),
        label('important'),
        label('starred', 'Starred'),
      ],
    });
    // `All` is missing because hidden standard categories are dropped. `trash` stays before
    // `inbox`, as standard ones keep the order of the labels. `Ärzte` leads the named ones only
    // because names are compared by language; by character code it would follow `Work`.
    expect(thread.sortedCategories().map(category => category.displayName)).toEqual([
      'important',
      'trash',
      'inbox',
      'Ärzte',
      'Starred',
      'Work',
    ]);
    expect(new Thread().sortedCategories()).toEqual([]);
  });

  it('links to itself by subject and time', () => {
    const thread = new Thread({
      subject: 'Lunch & more?',
      firstMessageTimestamp: new Date(1_700_000_000_900),
    });
    // The 900 milliseconds are cut off, not rounded up: 1700000000.9 becomes 1700000000.
    expect(thread.getMailboxPermalink()).toBe(
      'quenby://thread?subject=Lunch%20%26%20more%3F&date=1700000000',
    );
  });

  it('reads its messages with their bodies and leaves out hidden ones', async () => {
    const database = new ModelDatabase();
    // Must come before `messages()`, which finds its database through the hub.
    installHubForAccounts([], { DatabaseStore: database as never });
    const message = (id: string, threadId: string, seconds: number) =>
      new Message({ id, threadId, date: new Date(seconds * 1000), body: `body of ${id}` });
    // Stored newest first, so the expected order has to come from the query. `m4` belongs to
    // another thread and must not appear.
    database.persist(
      message('m3', 't1', 3),
      message('deleted-m2', 't1', 2),
      message('m1', 't1', 1),
      message('m4', 't2', 1),
    );
    const thread = new Thread({ id: 't1' });
    const messages = await thread.messages();
    expect(messages.map(({ body }) => body)).toEqual(['body of m1', 'body of m3']);
    expect(await thread.messages({ includeHidden: true })).toHaveLength(3);
    database.close();
  });
});
