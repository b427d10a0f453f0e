import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { DatabaseStore } from '../stores/database-store';
import { Folder } from './folder';
import { Label } from './label';
import { registerModelClasses } from './model-classes';
import { Thread } from './thread';

beforeAll(() => {
  registerModelClasses();
  vi.stubGlobal('AppEnv', { config: { get: () => true } });
});
afterAll(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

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
    expect(thread.categories.map(category => category.id)).toEqual(['f1', 'l1']);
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
    expect(thread.getMailboxPermalink()).toBe(
      'quenby://thread?subject=Lunch%20%26%20more%3F&date=1700000000',
    );
  });

  it('reads its messages with their bodies and leaves out hidden ones', async () => {
    installHubForAccounts([], { DatabaseStore });
    const run = vi.spyOn(DatabaseStore, 'run').mockImplementation(async query =>
      query.formatResult(
        query.inflateResult(
          ['m1', 'deleted-m2'].map(id => ({
            data: JSON.stringify({ id, __cls: 'Message' }),
            body: `body of ${id}`,
          })),
        ),
      ),
    );
    const thread = new Thread({ id: 't1' });
    const messages = await thread.messages();
    expect(messages.map(message => message.body)).toEqual(['body of m1']);
    expect(await thread.messages({ includeHidden: true })).toHaveLength(2);
    expect(run.mock.calls[0]![0].sql()).toMatch(
      /MessageBody.*`threadId` = 't1'.*ORDER BY `Message`\.`date` +ASC/,
    );
  });
});
