/*
 * Checks the tasks that change mail without an engine or a database: what they remember, how they
 * describe themselves, how they are undone and what they refuse. Small builders make folders,
 * labels and conversations, and tables of cases run through the constructors and methods. Refusals
 * may come from the constructor or from `willBeQueued`, so the last table covers both.
 */
import { describe, expect, it } from 'vitest';
import { Folder } from '../models/folder';
import { Label } from '../models/label';
import { Message } from '../models/message';
import { Thread } from '../models/thread';
import { ChangeFolderTask } from './change-folder-task';
import { ChangeLabelsTask } from './change-labels-task';
import { ChangeStarredTask } from './change-starred-task';
import { ChangeUnreadTask } from './change-unread-task';

/**
 * The path serves as the id too, which is what the folder task compares to tell folders apart.
 */
const folder = (path: string, role = '') => new Folder({ id: path, path, role });
const label = (path: string, role = '') => new Label({ id: path, path, role });
/**
 * Only the inbox has a role. `Sent` has none here, so the rule that leaves sent mail in its folder
 * doesn't apply to it.
 */
const [inbox, sent, archive] = [folder('INBOX', 'inbox'), folder('Sent'), folder('Archive')];
const junk = folder('Junk', 'spam');
/**
 * Makes one conversation for each list of folders, with the ids `t0`, `t1` and so on.
 */
const threadsIn = (...places: Folder[][]) =>
  places.map((folders, index) => new Thread({ id: `t${index}`, accountId: 'a', folders }));
const threads = (count: number) => threadsIn(...Array<Folder[]>(count).fill([inbox]));

describe('moving to a folder', () => {
  it('remembers where everything came from, to put it back there', () => {
    // Both conversations lie in the inbox, so just one folder is left by the move. The constructor
    // takes it as the previous one and marks it as guessed.
    const task = new ChangeFolderTask({ threads: threads(2), folder: archive, source: 'Here' });
    expect(task.toJSON()).toEqual({
      ...{ id: task.id, aid: 'a', status: 'local', source: 'Here' },
      isPreviousGuessed: true,
      ...{ threadIds: ['t0', 't1'], messageIds: [], canBeUndone: true },
      ...{ previousFolder: inbox.toJSON(), folder: archive.toJSON(), __cls: 'ChangeFolderTask' },
    });
    const undo = task.createUndoTask();
    expect([task.description(), undo.description(), undo.label()]).toEqual([
      ...['Moved 2 threads to Archive', 'Moved 2 threads to Inbox', 'Moving to Inbox'],
    ]);
    // An undo differs from its task only in its id, the undo mark and the two swapped folders;
    // even the mark for a guessed folder is carried over.
    expect(undo.toJSON()).toEqual({
      ...task.toJSON(),
      ...{ id: undo.id, isUndo: true, folder: inbox.toJSON(), previousFolder: archive.toJSON() },
    });
    expect(undo.id).not.toBe(task.id);
    expect(() => undo.createUndoTask()).toThrow('Cannot create an undo task from an undo task');
  });

  // Each row gives what is moved to Archive, the path expected as the previous folder, and whether
  // the move can be undone. Two conversations from two folders leave no single place to go back
  // to. For one that lies in Archive and Sent, the target is left out and Sent remains; if it lies
  // in Archive alone, Archive itself is the fallback.
  it.each<[string, object, string | undefined, boolean]>([
    ['two folders', { threads: threadsIn([inbox], [sent]) }, undefined, false],
    ['the target itself', { threads: threadsIn([archive]) }, 'Archive', true],
    ['the target and another', { threads: threadsIn([archive, sent]) }, 'Sent', true],
    ['what is shown of it', { threads: threadsIn([junk, sent]) }, 'Sent', true],
    ['the target, beside spam', { threads: threadsIn([junk, archive]) }, 'Archive', true],
    ['a message', { messages: [new Message({ id: 'm', folder: inbox })] }, 'INBOX', true],
    ['no folder', { threads: [new Thread({ id: 't' })] }, undefined, false],
    ['who knows where', { threadIds: ['t'], accountId: 'a' }, undefined, false],
    ['where nobody may put it back', { threads: threads(1), canBeUndone: false }, 'INBOX', false],
  ])('can go back from %s', (_from, moved, path, canBeUndone) => {
    const task = new ChangeFolderTask({ ...moved, folder: archive });
    expect([task.previousFolder?.path, task.canBeUndone]).toEqual([path, canBeUndone]);
    // The JSON holds ids but no conversations, so the rebuilt task can't work out the folder
    // again. It has to come to the same answer from the stored fields.
    expect(new ChangeFolderTask(task.toJSON())).toMatchObject({ canBeUndone });
  });
});

/**
 * `description()` takes the first entry of both lists, so the unused one is passed as empty rather
 * than left out.
 */
const added = (...labelsToAdd: Label[]) => ({ labelsToAdd, labelsToRemove: [] });
const removed = (...labelsToRemove: Label[]) => ({ labelsToAdd: [], labelsToRemove });
const [work, spam, trash, inboxLabel] = [
  ...[label('Work'), label('Spam', 'spam'), label('Trash', 'trash'), label('INBOX', 'inbox')],
];

// The rows with spam, trash and the inbox test the named moves, and those with Work the plain
// wording. Work added while the inbox is removed fits neither, and a `taskDescription` wins over
// everything else.
it.each<[new (data: object) => ChangeStarredTask | ChangeLabelsTask, object, number, string]>([
  [ChangeLabelsTask, added(spam), 1, 'Marked as Spam'],
  [ChangeLabelsTask, removed(spam), 3, 'Unmarked 3 threads as Spam'],
  [ChangeLabelsTask, added(trash), 1, 'Trashed'],
  [ChangeLabelsTask, removed(trash), 1, 'Removed from Trash'],
  [ChangeLabelsTask, removed(work, inboxLabel), 4, 'Archived 4 threads'],
  [ChangeLabelsTask, added(inboxLabel), 1, 'Unarchived'],
  [ChangeLabelsTask, added(work), 1, 'Added Work'],
  [ChangeLabelsTask, added(work), 2, 'Added Work to 2 threads'],
  [ChangeLabelsTask, removed(work), 2, 'Removed Work from 2 threads'],
  [ChangeLabelsTask, { labelsToAdd: [work], labelsToRemove: [inboxLabel] }, 1, 'Changed labels'],
  [ChangeLabelsTask, { ...added(work), taskDescription: 'Filed' }, 2, 'Filed'],
  [ChangeStarredTask, { starred: true }, 3, 'Starred 3 threads'],
  [ChangeStarredTask, { starred: false }, 1, 'Unstarred'],
  [ChangeStarredTask, { starred: false, isUndo: true }, 1, 'Undoing changes'],
  [ChangeUnreadTask as never, { unread: false }, 1, 'Marked as read'],
  [ChangeUnreadTask as never, { unread: true }, 2, 'Marked 2 threads as unread'],
])('%o says of %o to %i threads: %s', (TaskClass, change, count, description) => {
  expect(new TaskClass({ threads: threads(count), ...change }).description()).toBe(description);
});

it.each([
  [new ChangeStarredTask({ threads: threads(1), starred: true }), { starred: false }],
  [new ChangeUnreadTask({ threads: threads(1), unread: false }), { unread: true }],
  [
    new ChangeLabelsTask({ threads: threads(1), labelsToAdd: [work], labelsToRemove: [spam] }),
    { labelsToAdd: [spam], labelsToRemove: [work] },
  ],
])('is undone by the opposite change', (task, opposite) => {
  expect(task.createUndoTask()).toMatchObject({ ...opposite, isUndo: true, threadIds: ['t0'] });
  // The mark belongs to the copy; the task that was undone must not become an undo itself.
  expect(task.isUndo).toBeUndefined();
});

const messages = [new Message({ id: 'm', accountId: 'a' })];
// Some rows break several rules, and the expected text shows which check comes first: a label task
// with messages is refused for these before its missing lists are noticed. `added(inbox)` puts a
// folder where a label belongs.
it.each([
  [ChangeFolderTask, { threads: threads(1) }, 'Must specify a `folder`'],
  [ChangeFolderTask, { threads: threads(1), messages, folder: inbox }, 'but not both'],
  [ChangeFolderTask, { folder: inbox }, 'You must provide a `threads` or `messages` Array'],
  [ChangeFolderTask, { folder: 'x' }, 'You must provide a single folder. Got string: "x"'],
  [ChangeLabelsTask, { messages }, 'individual message labels is unsupported'],
  [ChangeLabelsTask, { threads: threads(1) }, 'requires labelsToAdd'],
  [ChangeLabelsTask, added(inbox), 'received a non-label: {"id":"INBOX"'],
  [ChangeStarredTask, { messages }, 'You must provide a `threads` Array'],
])('%o refuses %o', (TaskClass, change, message) => {
  // The task is built inside the function because the folder `'x'` already makes the constructor
  // throw.
  expect(() => new TaskClass(change).willBeQueued()).toThrow(message);
});
