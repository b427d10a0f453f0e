import { hash } from 'node:crypto';
import { SEND_LATER, type TrackedText } from '../../app/src/flux/models/send-schedule';
import type { MessageJSON, TaskJSON } from '../../engine/model-json';
import { ownTaskId } from '../mail/own-tasks';

/** The plain-text editor puts one into each soft line break. */
const ZERO_WIDTH_SPACES = /\u200b/g;

/** The task that sends a draft as it is now. */
export function taskToSend(
  id: string,
  draft: MessageJSON,
  text: string,
  copy: TrackedText | undefined,
): TaskJSON {
  const body = draft.plaintext ? text.replace(ZERO_WIDTH_SPACES, '') : text;
  // The person may have written on: better send the new text without marks than the old one.
  const isCurrent = copy !== undefined && copy.bodySha256 === hash('sha256', text);
  const metadata = draft.metadata.filter(({ pluginId }) => pluginId !== SEND_LATER);
  return {
    id,
    aid: draft.aid,
    status: 'local',
    headerMessageId: draft.hMsgId,
    draft: { ...draft, metadata, body },
    ...(isCurrent && { perRecipientBodies: bodiesFrom(copy, draft, body) }),
    __cls: 'SendDraftTask',
  };
}

function bodiesFrom(
  { template, placeholder }: TrackedText,
  { to, cc, bcc }: MessageJSON,
  self: string,
): Record<string, string> {
  const bodies = [...to, ...cc, ...bcc].map(({ email }) => {
    const mark = encodeURIComponent(Buffer.from(email).toString('base64'));
    return [email, template.replaceAll(placeholder, () => mark)];
  });
  return { ...Object.fromEntries(bodies), self };
}

/** The same for the same schedule of a draft: after a breakdown it comes again, and is done once. */
export function scheduleTaskId(step: string, { aid, hMsgId }: MessageJSON, moment: number): string {
  return ownTaskId(`${step}-${hash('sha256', `${aid} ${hMsgId} ${moment}`).slice(0, 32)}`);
}
