/*
 * Archives, trashes, moves, labels, marks and stars threads by turning each request into tasks for
 * the sync engines. The tools differ in the function that they give to change, which loads the
 * threads, checks access, lets that function build the tasks, queues them together and reports the
 * ids that no task covers. Where a folder or label belongs to one account, tasks are built per
 * account, and an account without it gets none. A refusal at any point before the queueing stops
 * the whole call with nothing changed.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import {
  AccountStore,
  CategoryStore,
  ChangeFolderTask,
  ChangeLabelsTask,
  ChangeStarredTask,
  DatabaseStore,
  Folder,
  Label,
  TaskFactory,
  Thread,
  type ChangeMailTask,
} from 'quenby-exports';
import { assertThreadsAllowed, isFolderAllowed } from '../mcp-access-control';
import { ToolRefusal, defineTool, refuseIf, type Validators } from '../tool-definition';
import { queue } from './queue';

/**
 * Handed to each task made here, to mark where it came from.
 */
const source = 'MCP';

/** The tools that move and mark whole conversations. */
export function registerThreadActionTools(server: McpServer, z: Validators): void {
  // The handlers rename their threadIds to ids, as this function has the same name.
  const threadIds = (description: string) => z.array(z.string()).describe(description);
  const labelIds = z.array(z.string()).optional();

  defineTool(
    server,
    'archive_threads',
    'Archive one or more threads',
    { threadIds: threadIds('Thread IDs to archive') },
    'write',
    async ({ threadIds: ids }) => {
      // The tasks are built from the threads that change has loaded and checked, not from the ids
      // as given.
      const skipped = await change(ids, threads =>
        TaskFactory.tasksForArchiving({ threads, source }),
      );
      return { archived: ids.length, ...skipped };
    },
  );

  defineTool(
    server,
    'trash_threads',
    'Move one or more threads to trash',
    { threadIds: threadIds('Thread IDs to trash') },
    'write',
    async ({ threadIds: ids }) => {
      const skipped = await change(ids, threads =>
        TaskFactory.tasksForMovingToTrash({ threads, source }),
      );
      return { trashed: ids.length, ...skipped };
    },
  );

  defineTool(
    server,
    'move_to_folder',
    'Move threads to a specific folder',
    {
      threadIds: threadIds('Thread IDs to move'),
      folderId: z.string().describe('Target folder ID'),
    },
    'write',
    async ({ threadIds: ids, folderId }) => {
      // A folder belongs to one account, but the threads may come from several. For threads of
      // accounts A and B and a folder of A, A gets a task, B gets null, and B's ids come back as
      // skipped.
      const skipped = await change(ids, all =>
        TaskFactory.tasksForThreadsByAccountId(all, (threads, accountId) => {
          const folder = CategoryStore.byId(accountId, folderId);
          // A closed folder is treated like an unknown one, so the answer does not tell them
          // apart.
          if (!folder || !isFolderAllowed(accountId, folderId)) return null;
          // Received mail among the drafts would look as if the person had written it.
          if (folder.isLockedCategory()) return null;
          return new ChangeFolderTask({ threads, folder: folder as Folder, source });
        }),
      );
      return { moved: ids.length, folderId, ...skipped };
    },
  );

  defineTool(
    server,
    'set_labels',
    'Add or remove labels from threads (Gmail only)',
    {
      threadIds: threadIds('Thread IDs'),
      labelsToAdd: labelIds.describe('Label IDs to add'),
      labelsToRemove: labelIds.describe('Label IDs to remove'),
    },
    'write',
    async ({ threadIds: ids, labelsToAdd = [], labelsToRemove = [] }) => {
      const skipped = await change(ids, all => {
        // Stands before the tasks are built and throws out of change, so one unfit label or
        // account leaves all the threads as they are.
        refuseUnlessLabelsFit(all, [...labelsToAdd, ...labelsToRemove]);
        return TaskFactory.tasksForThreadsByAccountId(all, (threads, accountId) => {
          const added = labelsIn(accountId, labelsToAdd);
          const removed = labelsIn(accountId, labelsToRemove);
          // The ids of another account's labels drop out in labelsIn. An account left with none
          // gets no task, and its threads are reported as skipped.
          if (added.length + removed.length === 0) return null;
          const labels = { labelsToAdd: added, labelsToRemove: removed };
          return new ChangeLabelsTask({ threads, ...labels, source });
        });
      });
      return { updated: ids.length, ...skipped };
    },
  );

  defineTool(
    server,
    'set_unread',
    'Mark threads as read or unread',
    {
      threadIds: threadIds('Thread IDs'),
      unread: z.boolean().describe('true to mark unread, false to mark read'),
    },
    'write',
    async ({ threadIds: ids, unread }) => {
      const skipped = await change(ids, threads =>
        TaskFactory.tasksForSettingUnread({ threads, unread, source }),
      );
      return { updated: ids.length, unread, ...skipped };
    },
  );

  defineTool(
    server,
    'set_starred',
    'Star or unstar threads',
    {
      threadIds: threadIds('Thread IDs'),
      starred: z.boolean().describe('true to star, false to unstar'),
    },
    'write',
    async ({ threadIds: ids, starred }) => {
      // Stars need no folder or label, so each account among the threads gets its task.
      const skipped = await change(ids, all =>
        TaskFactory.tasksForThreadsByAccountId(
          all,
          threads => new ChangeStarredTask({ threads, starred, source }),
        ),
      );
      return { updated: ids.length, starred, ...skipped };
    },
  );
}

/**
 * Queues the tasks for those conversations that there are.
 *
 * @returns the ids of the others, and of those whose account has no place for them
 */
async function change(
  threadIds: readonly string[],
  tasksFor: (threads: readonly Thread[]) => readonly ChangeMailTask[],
): Promise<{ readonly skippedThreadIds: readonly string[] }> {
  const threads = await DatabaseStore.modelify<Thread>(Thread, threadIds);
  // One closed thread refuses the whole call, before a task is made.
  refuseIf(assertThreadsAllowed(threads));
  const tasks = tasksFor(threads);
  // With no tasks this checks and queues nothing, and all the ids come back as skipped.
  queue(tasks, 'write');
  // Read from the tasks and not from the threads, to leave out threads that were found but got no
  // task. For ids a, b and c, with c unknown and b in an account without the folder, only a is in
  // the set, and b and c are returned.
  const changed = new Set(tasks.flatMap(task => task.threadIds));
  return { skippedThreadIds: threadIds.filter(id => !changed.has(id)) };
}

/**
 * The empty case comes first, since the searches below would find nothing to object to in an empty
 * list.
 */
function refuseUnlessLabelsFit(threads: readonly Thread[], labelIds: readonly string[]): void {
  if (threads.length === 0) throw new ToolRefusal('No threads found');
  const accountIds = [...new Set(threads.map(({ accountId }) => accountId))];
  // An account that is not found counts as one without labels, and is refused as well.
  const other = accountIds.find(id => !AccountStore.accountForId(id)?.usesLabels());
  if (other) throw new ToolRefusal(`Account '${other}' does not use labels (not Gmail)`);
  // A label closed in one of the accounts is enough to refuse the call for all of them.
  const closed = labelIds.find(id => accountIds.some(account => !isFolderAllowed(account, id)));
  if (closed) {
    throw new ToolRefusal(`Access denied: label '${closed}' is excluded from MCP access.`);
  }
}

/**
 * Leaves out ids that the account does not know, and those of plain folders, without an error.
 */
function labelsIn(accountId: string, ids: readonly string[]): Label[] {
  return ids
    .map(id => CategoryStore.byId(accountId, id))
    .filter(category => category instanceof Label);
}
