import type { RSVPStatus } from '../flux/tasks/event-rsvp-task';
import { localized } from '../intl';

/** What one can say to an invitation, in the order in which it is offered. */
export const INVITATION_ANSWERS: readonly {
  readonly status: RSVPStatus;
  readonly label: string;
}[] = [
  { status: 'ACCEPTED', label: localized('Accept') },
  { status: 'TENTATIVE', label: localized('Maybe') },
  { status: 'DECLINED', label: localized('Decline') },
];
