import type { LocalMail } from '../local-mail';
import type { TaskJSON } from '../model-json';
import { draftNamed, freeId } from './draft-row';

/** Browsers show a new draft under an id of their own, before any engine has heard of it. */
const NAMED = /^draft-(.+)$/s;

/** The task with the ids of rows, also of those that are still to come. */
export function withRowIds(task: TaskJSON, mail: LocalMail): TaskJSON {
  const { modelId, messageIds } = task;
  const isNamed = (id: unknown) => typeof id === 'string' && NAMED.test(id);
  const hasNamed = isNamed(modelId) || (Array.isArray(messageIds) && messageIds.some(isNamed));
  if (!hasNamed) return task;
  const rowId = (id: unknown) => (isNamed(id) ? idOfNamed(id as string, mail) : id);
  return {
    ...task,
    ...(isNamed(modelId) && { modelId: rowId(modelId) }),
    ...(Array.isArray(messageIds) && { messageIds: messageIds.map(rowId) }),
  };
}

function idOfNamed(id: string, mail: LocalMail): string {
  const [, headerMessageId = ''] = NAMED.exec(id)!;
  const known =
    draftNamed(mail.store, headerMessageId) ?? mail.store.messagesNamed(headerMessageId)[0];
  return known?.id ?? freeId(mail, headerMessageId);
}
