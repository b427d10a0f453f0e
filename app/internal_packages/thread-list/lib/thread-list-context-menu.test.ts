import { beforeEach, expect, it, vi } from 'vitest';
import { Contact } from '../../../src/flux/models/contact';
import { Folder } from '../../../src/flux/models/folder';
import { Message } from '../../../src/flux/models/message';
import { Thread } from '../../../src/flux/models/thread';
import { messageRowId } from '../../../src/utils/message-row-ids';
import { ThreadListContextMenu } from './thread-list-context-menu';

const { stored, actions, perspective, platform, tasksForArchiving } = vi.hoisted(() => ({
  platform: { isBrowser: (): boolean => false },
  stored: [] as Thread[],
  actions: { searchQuerySubmitted: vi.fn(), queueTasks: vi.fn() },
  perspective: {
    canArchiveThreads: (): boolean => true,
    canMoveThreadsTo: () => true,
    categoriesInView: () => [{ role: 'inbox' }],
  },
  tasksForArchiving: vi.fn(({ threads }) => threads),
}));
vi.mock('quenby-component-kit', () => ({}));
vi.mock('./thread-list-store', () => ({ ThreadListStore: {} }));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/flux/stores/shown-messages')),
  ...(await import('../../../src/utils/message-row-ids')),
  Actions: actions,
  ChangeFolderTask: class {},
  CategoryStore: { onceFoldersAreKnown: (act: () => void) => act() },
  DatabaseStore: {
    modelify: async (_class: object, ids: string[]) => stored.filter(({ id }) => ids.includes(id)),
    findAll: () => ({ order: async () => messages }),
  },
  FocusedPerspectiveStore: { current: () => perspective },
  Message,
  Platform: platform,
  TaskFactory: { tasksForArchiving },
  Thread,
}));

const ann = new Contact({ email: 'ann@example.org' });
/** The newest first: an answer that is being written, spam, and what came before. */
const messages = ['drafts', 'spam', 'inbox'].map(role =>
  Object.assign(new Message({ draft: role === 'drafts', folder: new Folder({ role }) }), {
    canReplyAll: () => role !== 'inbox',
  }),
);
const thread = (id: string, fields: object = {}) =>
  new Thread({ id, unread: false, starred: false, folders: [], participants: [ann], ...fields });

const menuFor = (...threadIds: string[]) =>
  new ThreadListContextMenu({ threadIds }).menuItemTemplate();
const labels = async (...threadIds: string[]) =>
  (await menuFor(...threadIds)).map(item => item.label ?? '-').join(', ');

beforeEach(() => {
  ann.isMe = () => false;
  stored.length = 0;
  perspective.canArchiveThreads = () => true;
  platform.isBrowser = () => false;
});

it('offers for one conversation what can be done with it alone', async () => {
  stored.push(thread('a', { subject: `Say "hi" ${'x'.repeat(27)}` }));
  expect(await labels('a')).toBe(
    `Search for ann@example.org, Search for Say "hi" ${'x'.repeat(26)}..., -, ` +
      'Reply, Forward, Forward as Attachment, -, Archive, Mark as Unread, Star, -, ' +
      'Create Rule From This Email..., -, Trash, Mark as Spam, -, Copy mailbox permalink, -, Save as .eml...',
  );
  platform.isBrowser = () => true;
  expect(await labels('a')).not.toContain('permalink');
  const [, subject] = await menuFor('a');
  subject!.click!();
  expect(actions.searchQuerySubmitted).toHaveBeenCalledWith(`subject:"Say  hi  ${'x'.repeat(27)}"`);
});

it('offers for several what fits all of them', async () => {
  const spam = [new Folder({ role: 'spam' })];
  stored.push(thread('a', { starred: true, folders: spam }), thread('b', { unread: true }));
  perspective.canArchiveThreads = () => false;
  expect(await labels('a', 'b')).toBe(
    'Mark as Read, Remove Stars, -, Trash, Mark as Spam, -, Save 2 threads as .eml...',
  );
});

it('takes the messages of an open conversation for the conversation itself', async () => {
  stored.push(thread('a'));
  const menu = await menuFor('a', messageRowId('a', '1'), messageRowId('a', '2'));
  menu.find(({ label }) => label === 'Archive')!.click!();
  expect(actions.queueTasks).toHaveBeenCalledWith([stored[0]]);
});
