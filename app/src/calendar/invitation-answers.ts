import type { Message } from '../flux/models/message';
import type { RSVPStatus } from '../flux/tasks/event-rsvp-task';
import { localized } from '../intl';
import type { Invitation } from './invitation';

/** What one can say to an invitation, in the order in which it is offered. */
export const INVITATION_ANSWERS: readonly {
  readonly status: RSVPStatus;
  readonly label: string;
}[] = [
  { status: 'ACCEPTED', label: localized('Accept') },
  { status: 'TENTATIVE', label: localized('Maybe') },
  { status: 'DECLINED', label: localized('Decline') },
];

interface NotedAnswer {
  readonly status: RSVPStatus;
  /** In milliseconds since 1970. */
  readonly time: number;
}

/** What the person has answered from the message. Null when the organizer has written something newer since. */
export function givenAnswer(message: Message, { event }: Invitation): RSVPStatus | null {
  const noted = message.metadataForPluginId<NotedAnswer>('event-rsvp');
  const stamp = event.component.getFirstPropertyValue('dtstamp');
  const written = stamp && typeof stamp === 'object' && 'toJSDate' in stamp ? stamp.toJSDate() : 0;
  return noted && noted.time > Number(written) ? noted.status : null;
}
