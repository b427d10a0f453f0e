import { expect, it, vi } from 'vitest';
import { Folder } from '../../../src/flux/models/folder';
import { Message } from '../../../src/flux/models/message';
import { ChangeFolderTask } from '../../../src/flux/tasks/change-folder-task';
import { tellHowManyGo } from './tell-how-many-go';

const { messages } = vi.hoisted(() => ({ messages: [] as Message[] }));
vi.mock('./thread-list-store', () => ({
  ThreadListStore: {
    dataSource: () => ({
      getById: (id: string) => (id === 'gone' ? null : { __messages: messages }),
    }),
  },
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/flux/tasks/change-folder-task')),
  ...(await import('../../../src/utils/gmail-folders')),
}));

const folder = (path: string) => {
  const role = path.split('/').at(-1)!;
  return new Folder({ id: role, role, path });
};
const places = ['inbox', 'inbox', 'archive', 'sent', 'inbox draft'];
messages.push(
  ...places.map(place => {
    const [role, draft] = place.split(' ');
    return new Message({ folder: folder(role!), draft: draft !== undefined });
  }),
);

it.each([
  ['inbox', 'trash', ['t'], {}, 'Moved 2 messages to trash'],
  ['sent', 'trash', ['t'], {}, 'Moved to trash'],
  ['inbox', 'trash', ['gone'], {}, 'Moved to trash'],
  ['inbox', 'trash', ['t', 'u'], {}, 'Moved 2 threads to trash'],
  // What lies in the archive may go along.
  ['inbox', 'trash', ['t'], { isPreviousGuessed: true }, 'Moved to trash'],
  ['inbox', 'spam', ['t'], {}, 'Moved to spam'],
  ['inbox', '[Gmail]/trash', ['t'], {}, 'Moved to trash'],
])('says of a move from %s to %s with %j %j: %s', (from, to, threadIds, more, text) => {
  const move = { threadIds, folder: folder(to), previousFolder: folder(from), ...more };
  const [task] = tellHowManyGo([new ChangeFolderTask(move)]) as ChangeFolderTask[];
  expect(task!.description()).toBe(text);
});
