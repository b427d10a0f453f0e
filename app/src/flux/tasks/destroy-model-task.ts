import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Event } from '../models/event';
import { answerToOrganizer, type RSVPStatus } from './event-rsvp-task';
import { MeetingChangeTask } from './meeting-change-task';
import { tellOfRefusal } from './refusal';
import { asNewerThanCancelled, SendEventInviteTask } from './send-event-invite-task';
import { SyncbackEventTask } from './syncback-event-task';
import type { Task, TaskError } from './task';

const attributes = {
  ...MeetingChangeTask.attributes,
  modelId: Attributes.String({ modelKey: 'modelId' }),
  /** Its class, such as "Event". */
  modelName: Attributes.String({ modelKey: 'modelName' }),
  /** The kind of collection that the server keeps it in, such as "/events". */
  endpoint: Attributes.String({ modelKey: 'endpoint' }),
  /** An event as it was. Without it the deletion cannot be undone. */
  event: Attributes.Obj<Event | undefined>({ modelKey: 'event', itemClass: Event }),
  /** The guests hear that it will not take place. */
  tellsGuests: Attributes.Boolean({ modelKey: 'tellsGuests' }),
  /** What the person had answered to another's invitation. The organizer hears that they will not come. */
  formerAnswer: Attributes.String<RSVPStatus | null>({ modelKey: 'formerAnswer' }),
  /** Goes with another event, which is the one that the person has deleted. Nobody hears of this one. */
  isQuiet: Attributes.Boolean({ modelKey: 'isQuiet' }),
};

export interface DestroyModelTask extends MembersOf<typeof attributes> {}

/** Deletes an object of any class. */
export class DestroyModelTask extends MeetingChangeTask {
  static override attributes = attributes;

  override get canBeUndone(): boolean {
    return Boolean(this.event);
  }

  override description(): string | null {
    return this.event ? localized('Delete Event') : null;
  }

  /** The event comes back under its old id, which follows from its UID. */
  override createUndoTask(): Task {
    if (!this.event) throw new Error('DestroyModelTask: Only events can be brought back');
    const { calendarId, accountId, icsuid, recurrenceStart, recurrenceEnd } = this.event;
    const ics = this.textAfterwards(this.event);
    const event = new Event({ calendarId, accountId, ics, icsuid, recurrenceStart, recurrenceEnd });
    const { tellsGuests: invitesGuests, formerAnswer: answer } = this;
    return SyncbackEventTask.forCreating({ event, calendarId, accountId, invitesGuests, answer });
  }

  /** Deletes what the undo has brought back. */
  override createIdenticalTask(): this {
    const task = super.createIdenticalTask();
    if (task.event) task.event.ics = this.textAfterwards(task.event);
    return task;
  }

  private textAfterwards({ ics }: Event): string {
    return this.tellsGuests ? asNewerThanCancelled(ics) : ics;
  }

  protected override writeLetters() {
    const { event, tellsGuests, formerAnswer } = this;
    if (!event) return [];
    return [
      tellsGuests && SendEventInviteTask.forDeleting(event),
      formerAnswer && answerToOrganizer(event, 'DECLINED'),
    ].filter(letter => !!letter);
  }

  override onError(error: TaskError): void {
    if (this.modelName === 'Event' && !this.isQuiet)
      tellOfRefusal(localized('The event could not be deleted'), error);
  }
}
