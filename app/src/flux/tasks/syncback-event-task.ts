import { hub } from '../../global/hub';
import { localized } from '../../intl';
import { Actions } from '../actions';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Event } from '../models/event';
import { tellOfRefusal } from './refusal';
import { SendEventInviteTask } from './send-event-invite-task';
import { Task, type TaskError } from './task';

/** All of an event that a change can touch. */
type EventState = Pick<Event, 'ics' | 'recurrenceStart' | 'recurrenceEnd'>;

const attributes = {
  ...Task.attributes,
  event: Attributes.Obj<Event>({ modelKey: 'event', itemClass: Event }),
  calendarId: Attributes.String({ modelKey: 'calendarId' }),
  /** The event before the change. Without it the change cannot be undone. */
  undoData: Attributes.Obj<EventState | undefined>({ modelKey: 'undoData' }),
  newData: Attributes.Obj<EventState | undefined>({ modelKey: 'newData' }),
  taskDescription: Attributes.String<string | null>({ modelKey: 'taskDescription' }),
  /** The guests hear of it once it is on the server. */
  invitesGuests: Attributes.Boolean({ modelKey: 'invitesGuests' }),
};

interface EventUpdate {
  /** As it is to be saved. */
  readonly event: Event;
  readonly undoData?: EventState;
  readonly description?: string;
}

export interface SyncbackEventTask extends MembersOf<typeof attributes> {}

/**
 * Saves a calendar event. Undo and redo write a whole state each, so that they are right whatever
 * else has been saved in between.
 */
export class SyncbackEventTask extends Task {
  static override attributes = attributes;

  static forCreating(event: {
    readonly event: Event;
    readonly calendarId: string;
    readonly accountId: string;
    readonly invitesGuests?: boolean;
  }): SyncbackEventTask {
    return new SyncbackEventTask(event);
  }

  static forUpdating({ event, undoData, description }: EventUpdate): SyncbackEventTask {
    const { calendarId, accountId, ics, recurrenceStart, recurrenceEnd } = event;
    return new SyncbackEventTask({
      event,
      calendarId,
      accountId,
      undoData,
      newData: { ics, recurrenceStart, recurrenceEnd },
      taskDescription: description,
    });
  }

  /** Also when it has come from another window. */
  override get canBeUndone(): boolean {
    return Boolean(this.undoData);
  }

  override label(): string {
    return localized('Saving event...');
  }

  override description(): string | null {
    return this.taskDescription || null;
  }

  override createUndoTask(): SyncbackEventTask {
    const { undoData, newData, taskDescription } = this;
    if (!undoData) throw new Error('SyncbackEventTask: Cannot create undo task without undoData');
    return this.saving(undoData, {
      undoData: newData,
      newData: undoData,
      taskDescription: localized('Undo %@', taskDescription || localized('event change')),
    });
  }

  override createIdenticalTask(): this {
    const { undoData, newData, taskDescription } = this;
    if (!newData) return super.createIdenticalTask();
    return this.saving(newData, { undoData, newData, taskDescription });
  }

  /** Here and not where the event was made: that window may be closed by now. */
  override async onSuccess(): Promise<void> {
    if (!this.invitesGuests) return;
    const { accountId, event } = this;
    const { AccountStore, DatabaseStore } = hub();
    const stored = await DatabaseStore.findBy(Event, { icsuid: event.icsuid, accountId });
    const organizerEmail = AccountStore.accountForId(accountId)?.emailAddress;
    if (!stored) return;
    const { ics } = stored;
    const invitation = SendEventInviteTask.forInviting({ accountId, ics, organizerEmail });
    if (invitation) Actions.queueTask(invitation.sentOnceAfter(this));
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The event could not be saved'), error);
  }

  private saving(state: EventState, members: Partial<MembersOf<typeof attributes>>): this {
    const { calendarId, accountId } = this;
    const event = Object.assign(this.event.clone(), state);
    return new this.ctor({ event, calendarId, accountId, ...members });
  }
}
