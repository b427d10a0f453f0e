import { describe, expect, it } from 'vitest';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, TaskJSON, ThreadJSON } from '../model-json';

const ann = 'ann@example.org';
let taskNumber = 0;

function queue(engine: TestEngine, className: string, fields: object): string {
  const id = `local-${taskNumber++}`;
  const task = { id, aid: 'annexampleorg', status: 'local', ...fields, __cls: className };
  engine.send({ type: 'queue-task', task });
  return id;
}

const finished = (engine: TestEngine, id: string) =>
  engine.waitForObject<TaskJSON>('Task', task => task.id === id && task.status === 'complete');

describe.each([
  ['a complete server', []],
  ['a server without MOVE and UIDPLUS', ['MOVE', 'UIDPLUS']],
])('on %s', (_name, without) => {
  const bed = new EngineBed({ imap: { without } });

  it('moves a conversation at once, then on the server, and keeps its id', async () => {
    bed.server.deliver(ann, letter('To be archived'));
    const engine = await bed.start();
    const thread = await engine.waitForObject<ThreadJSON>('Thread');
    const archive = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');

    const id = queue(engine, 'ChangeFolderTask', { threadIds: [thread.id], folder: archive });
    const moved = await engine.waitForObject<ThreadJSON>(
      'Thread',
      ({ folders }) => folders[0]?.role === 'archive',
    );
    expect(moved.id).toBe(thread.id);
    expect((await finished(engine, id)).error).toBeUndefined();
    expect(await bed.onServer('INBOX')).toEqual([]);
    expect(await bed.onServer('Archive')).toEqual([{ subject: 'To be archived', flags: [] }]);
    expect(bed.stored<MessageJSON>('Message')).toHaveLength(1);
  });
});

describe('marks', () => {
  const bed = new EngineBed();

  it('stars and reads conversations', async () => {
    bed.server.deliver(ann, letter('Important'));
    const engine = await bed.start();
    const { id: threadId } = await engine.waitForObject<ThreadJSON>('Thread');
    const threadIds = [threadId, 'never-heard-of'];
    await finished(engine, queue(engine, 'ChangeStarredTask', { threadIds, starred: true }));
    await finished(engine, queue(engine, 'ChangeUnreadTask', { threadIds, unread: false }));
    expect(bed.stored<ThreadJSON>('Thread')).toMatchObject([{ starred: true, unread: false }]);
    expect(await bed.onServer('INBOX')).toMatchObject([{ flags: ['\\Flagged', '\\Seen'] }]);
  });

  it('ends a task that it does not know', async () => {
    const engine = await bed.start();
    const task = await finished(engine, queue(engine, 'PaintMailTask', {}));
    expect(task).toMatchObject({ __cls: 'PaintMailTask', error: { key: 'not-supported' } });
  });
});
