import { WAITS_FOR_ENGINE } from '../../drovan/stored-draft-saves';
import type { Message } from '../../models/message';
import { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import type { DatabaseChangeRecord } from '../database-change-record';

/** The drafts of which a change tells: those that the database has now, or that wait on disk. */
export function savedDraftsIn({ type, objectClass, objects }: DatabaseChangeRecord): Message[] {
  if (type !== 'persist') return [];
  if (objectClass === 'Message') return (objects as Message[]).filter(({ draft }) => draft);
  const tasks = objects.filter(task => task instanceof SyncbackDraftTask);
  const waiting = tasks.filter(({ error }) => error?.key === WAITS_FOR_ENGINE);
  // A task names no draft when a newer save of the same one is under way.
  return waiting.map(({ draft }) => draft).filter(Boolean);
}
