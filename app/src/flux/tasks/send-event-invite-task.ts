import type ICAL from 'ical.js';
import { parseICSString } from '../../calendar-utils';
import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  ics: Attributes.String({ modelKey: 'ics' }),
  subject: Attributes.String({ modelKey: 'subject' }),
  to: Attributes.Collection({ modelKey: 'to' }),
};

interface EventToTellOf {
  readonly accountId: string;
  readonly ics: string;
  /** Knows already. */
  readonly organizerEmail?: string | null;
}

export interface SendEventInviteTask extends MembersOf<typeof attributes> {}

/** Invites the attendees of an event by mail, or tells them that it will not take place. */
export class SendEventInviteTask extends Task {
  static override attributes = attributes;

  /** None when there is nobody to tell. */
  static forInviting({
    accountId,
    ics,
    organizerEmail,
    sequence,
  }: EventToTellOf & { readonly sequence?: number }): SendEventInviteTask | undefined {
    const { root, event, component } = parse(ics);
    const to = component ? attendeesOf(component, organizerEmail) : [];
    if (!component || to.length === 0) return undefined;
    root.updatePropertyWithValue('method', 'REQUEST');
    if (typeof sequence === 'number') component.updatePropertyWithValue('sequence', sequence);
    const subject = `${localized('Invitation')}: ${event.summary || localized('New Event')}`;
    return new SendEventInviteTask({ accountId, to, subject, ics: root.toString() });
  }

  /** None when there is nobody to tell. */
  static forCancelling(cancelled: EventToTellOf): SendEventInviteTask | undefined {
    const { accountId, ics, organizerEmail } = cancelled;
    const task = SendEventInviteTask.forInviting({ accountId, ics, organizerEmail });
    if (!task) return undefined;
    const { root, event, component } = parse(task.ics);
    root.updatePropertyWithValue('method', 'CANCEL');
    component!.updatePropertyWithValue('status', 'CANCELLED');
    const sequence = Number(component!.getFirstPropertyValue('sequence')) || 0;
    component!.updatePropertyWithValue('sequence', sequence + 1);
    task.ics = root.toString();
    task.subject = `${localized('Cancelled')}: ${event.summary || localized('Event')}`;
    return task;
  }

  override label(): string {
    return localized('Sending invitations');
  }
}

function parse(ics: string) {
  const { root, event } = parseICSString(ics);
  const component = root.name === 'vevent' ? root : root.getFirstSubcomponent('vevent');
  return { root, event, component };
}

function attendeesOf(event: ICAL.Component, organizerEmail?: string | null): string[] {
  const organizer = (organizerEmail ?? '').toLowerCase();
  return event
    .getAllProperties('attendee')
    .map(attendee => String(attendee.getFirstValue() ?? ''))
    .map(address => address.replace(/^mailto:/i, '').trim())
    .filter(address => address && address.toLowerCase() !== organizer);
}
