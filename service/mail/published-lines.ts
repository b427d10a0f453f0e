import type { Delta } from '../../app/src/flux/models/engine-protocol';
import type { MessageJSON, TaskJSON } from '../../engine/model-json';
import { isOwnTask } from './own-tasks';

/** A line of the engine about changed objects. */
export type EngineLine = Delta<object>;

/** What browsers keep of a mailbox. Whatever else an engine prints may hold secrets. */
const CLASSES = new Set([
  ...['Folder', 'Label', 'Thread', 'Message', 'Task'],
  ...['Contact', 'ContactBook', 'ContactGroup', 'Calendar', 'Event', 'Todo'],
]);
const HEAD = /^\{"type":"(persist|unpersist|metadata-expiration)","modelClass":"(\w+)",/;

/** What has to be known to tell a browser of a change. */
export interface Surroundings {
  readonly textOf: (messageId: string) => string | undefined;
  /** False when the end of the task has been told before. */
  readonly noteEnded: (taskId: string) => boolean;
}

/** The class of the line's objects, if browsers may hear of them. */
export function publishedClass(line: string): string | undefined {
  const [, , modelClass] = HEAD.exec(line) ?? [];
  return modelClass !== undefined && CLASSES.has(modelClass) ? modelClass : undefined;
}

/** The engine's line as browsers get it; more than one when it makes another outdated. */
export function publishedLines(
  text: string,
  line: EngineLine,
  surroundings: Surroundings,
): string[] {
  if (line.modelClass === 'Task') return taskLines(line, surroundings);
  if (line.modelClass !== 'Message' || line.type === 'unpersist') return [text];
  const messages = line.modelJSONs as readonly (MessageJSON & { body?: string })[];
  const drafts = messages.filter(({ draft }) => draft);
  if (drafts.length === 0) return [text];
  // Nobody should have to wait for what they have written. Where the text has not been fetched yet, the
  // browser asks for it: taken for an empty one, it would be saved so.
  const complete = messages.map(message => {
    const body = message.draft && message.body === undefined && surroundings.textOf(message.id);
    return typeof body === 'string' ? { ...message, body } : message;
  });
  // Until now the browser has shown the draft under an id of its own.
  const outdated = drafts.map(({ aid, hMsgId }) => ({
    id: `draft-${hMsgId}`,
    aid,
    __cls: 'Message',
  }));
  return [
    JSON.stringify({ ...line, modelJSONs: complete }),
    JSON.stringify({ type: 'unpersist', modelClass: 'Message', modelJSONs: outdated }),
  ];
}

function taskLines(line: EngineLine, { noteEnded }: Surroundings): string[] {
  if (line.type !== 'persist') return [JSON.stringify(line)];
  const tasks = (line.modelJSONs as readonly TaskJSON[]).filter(task => {
    if (isOwnTask(task)) return isSent(task) && noteEnded(task.id);
    return !isOver(task) || noteEnded(task.id);
  });
  return tasks.length === 0 ? [] : [JSON.stringify({ ...line, modelJSONs: tasks })];
}

export function isOver({ status }: TaskJSON): boolean {
  return status === 'complete' || status === 'cancelled';
}

/** Tells the browser to stop showing the message as being sent, and plays the sound. */
function isSent({ __cls, status, error }: TaskJSON): boolean {
  return __cls === 'SendDraftTask' && status === 'complete' && !error;
}
