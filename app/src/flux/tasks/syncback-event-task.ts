import { hub } from '../../global/hub';
import { guestNews, newerThan, type GuestNews } from '../../icalendar/guest-news';
import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Event } from '../models/event';
import { answerToOrganizer, type DateAnswer, type RSVPStatus } from './event-rsvp-task';
import { MeetingChangeTask } from './meeting-change-task';
import { tellOfRefusal } from './refusal';
import { SendEventInviteTask } from './send-event-invite-task';
import type { TaskError } from './task';

/** All of an event that a change can touch. */
type EventState = Pick<Event, 'ics' | 'recurrenceStart' | 'recurrenceEnd'>;

const attributes = {
  ...MeetingChangeTask.attributes,
  event: Attributes.Obj<Event>({ modelKey: 'event', itemClass: Event }),
  calendarId: Attributes.String({ modelKey: 'calendarId' }),
  /** The event before the change. Without it the change cannot be undone. */
  undoData: Attributes.Obj<EventState | undefined>({ modelKey: 'undoData' }),
  newData: Attributes.Obj<EventState | undefined>({ modelKey: 'newData' }),
  taskDescription: Attributes.String<string | null>({ modelKey: 'taskDescription' }),
  /** All guests hear of it. */
  invitesGuests: Attributes.Boolean({ modelKey: 'invitesGuests' }),
  /** For the organizer of a meeting that was deleted, and with that declined. */
  answer: Attributes.String<RSVPStatus | null>({ modelKey: 'answer' }),
  /** For the organizer of a series of which the person has deleted one date. */
  dateAnswer: Attributes.Obj<DateAnswer | undefined>({ modelKey: 'dateAnswer' }),
  /** What guests have to hear of a change. */
  news: Attributes.Obj<readonly GuestNews[] | undefined>({ modelKey: 'news' }),
};

interface EventUpdate {
  /** As it is to be saved. */
  readonly event: Event;
  readonly undoData?: EventState;
  readonly description?: string;
  readonly news?: readonly GuestNews[];
  readonly dateAnswer?: DateAnswer;
}

export interface SyncbackEventTask extends MembersOf<typeof attributes> {}

/**
 * Saves a calendar event. Undo and redo write a whole state each, so that they are right whatever
 * else has been saved in between.
 */
export class SyncbackEventTask extends MeetingChangeTask {
  static override attributes = attributes;

  static forCreating(event: {
    readonly event: Event;
    readonly calendarId: string;
    readonly accountId: string;
    readonly invitesGuests?: boolean;
    readonly answer?: RSVPStatus | null;
  }): SyncbackEventTask {
    return new SyncbackEventTask(event);
  }

  static forUpdating({
    event,
    undoData,
    description,
    news,
    dateAnswer,
  }: EventUpdate): SyncbackEventTask {
    const { calendarId, accountId, ics, recurrenceStart, recurrenceEnd } = event;
    return new SyncbackEventTask({
      event,
      calendarId,
      accountId,
      undoData,
      newData: { ics, recurrenceStart, recurrenceEnd },
      taskDescription: description,
      news,
      dateAnswer,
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
    const { undoData, newData, taskDescription, dateAnswer } = this;
    if (!undoData) throw new Error('SyncbackEventTask: Cannot create undo task without undoData');
    return this.saving({
      ...this.toldAgain(undoData, newData),
      undoData: newData,
      dateAnswer: dateAnswer && {
        ...dateAnswer,
        status: dateAnswer.former,
        former: dateAnswer.status,
      },
      taskDescription: localized('Undo %@', taskDescription || localized('event change')),
    });
  }

  override createIdenticalTask(): this {
    const { undoData, newData, taskDescription, dateAnswer } = this;
    if (!newData) return super.createIdenticalTask();
    const undone = this.news && undoData && this.toldAgain(undoData, newData).newData;
    return this.saving({
      ...this.toldAgain(newData, undone),
      undoData,
      taskDescription,
      dateAnswer,
    });
  }

  protected override writeLetters() {
    const { accountId, event, news = [], dateAnswer, answer } = this;
    return [
      ...news.map(letter => SendEventInviteTask.forNews(accountId, letter)),
      this.invitesGuests && this.invitation(),
      dateAnswer && answerToOrganizer({ accountId, ics: dateAnswer.ics }, dateAnswer.status),
      answer && answerToOrganizer(event, answer),
    ].filter(letter => !!letter);
  }

  private invitation() {
    const { accountId, event } = this;
    const organizerEmail = hub().AccountStore.accountForId(accountId)?.emailAddress;
    return SendEventInviteTask.forInviting({ accountId, ics: event.ics, organizerEmail });
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The event could not be saved'), error);
  }

  /** Whoever was told of a change hears when it is taken back, by a text that counts as newer. */
  private toldAgain(
    state: EventState,
    former: EventState | undefined,
  ): { readonly newData: EventState; readonly news?: readonly GuestNews[] } {
    if (!this.news || !former) return { newData: state };
    const ics = newerThan(state.ics, former.ics);
    return { newData: { ...state, ics }, news: guestNews(former.ics, ics) };
  }

  private saving(
    members: Partial<MembersOf<typeof attributes>> & { readonly newData: EventState },
  ): this {
    const { calendarId, accountId } = this;
    const event = Object.assign(this.event.clone(), members.newData);
    return new this.ctor({ event, calendarId, accountId, ...members });
  }
}
