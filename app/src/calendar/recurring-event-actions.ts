import { Actions } from '../flux/actions';
import type { Event } from '../flux/models/event';
import { DestroyModelTask } from '../flux/tasks/destroy-model-task';
import {
  answerForDeletedDate,
  answerToOthers,
  type DateAnswer,
} from '../flux/tasks/event-rsvp-task';
import { SendEventInviteTask } from '../flux/tasks/send-event-invite-task';
import { SyncbackEventTask } from '../flux/tasks/syncback-event-task';
import * as ICSEventHelpers from '../ics-event-helpers';
import { localized } from '../intl';
import { ChangingEvents } from './changing-events';
import { isAlsoPersons, isColleagues } from './colleagues-meetings';
import { askAboutGuests, askAboutOwnCopy, editedMeeting } from './own-meetings';
import { type EventOperation, showRecurringEventDialog } from './recurring-event-dialog';

/** New times for an event as it was just read from the database. Times are in seconds since 1970. */
export interface EventChange {
  /** Changed in place. */
  readonly event: Event;
  /** When the series would have had this date. */
  readonly originalOccurrenceStart: number;
  readonly newStart: number;
  readonly newEnd: number;
  readonly isAllDay: boolean;
  /** This date has a text of its own. */
  readonly isException: boolean;
  /** For the person who wants to undo it. */
  readonly description?: string;
}

export interface ChangeOutcome {
  readonly success: boolean;
  readonly cancelled?: boolean;
  readonly masterEvent?: Event;
}

/** Asks whether all dates are meant, where that can be. */
export async function modifyEventWithRecurringSupport(
  change: EventChange,
  operation: EventOperation,
  title: string,
): Promise<ChangeOutcome> {
  const { event, isException } = change;
  const isOwnRow = Boolean(event.recurrenceId);
  const isSeries = !isOwnRow && ICSEventHelpers.isRecurringEvent(event.ics);
  if (isSeries && !isException) {
    const answer = await showRecurringEventDialog(operation, title);
    if (answer === 'cancel') return CANCELLED;
    const modify = answer === 'all-occurrences' ? modifyAllOccurrences : createOccurrenceException;
    return (await modify(change)) ? { success: true, masterEvent: event } : CANCELLED;
  }
  const modify = isException && !isOwnRow ? createOccurrenceException : modifySimpleEvent;
  return (await modify(change)) ? { success: true, masterEvent: event } : CANCELLED;
}

const CANCELLED: ChangeOutcome = { success: false, cancelled: true };

export function modifySimpleEvent(change: EventChange): Promise<boolean> {
  const { newStart: start, newEnd: end, isAllDay } = change;
  return saveEdit(change, change.description || localized('Edit event'), ics =>
    ICSEventHelpers.updateEventTimes(ics, { start, end, isAllDay }),
  );
}

/** What the date says beside its times stays, if it had a text of its own. */
export function createOccurrenceException(change: EventChange): Promise<boolean> {
  const { originalOccurrenceStart, newStart, newEnd, isAllDay } = change;
  return saveEdit(change, change.description || localized('Edit occurrence'), ics => {
    const args = [originalOccurrenceStart, newStart, newEnd, isAllDay] as const;
    return ICSEventHelpers.createRecurrenceException(ics, ...args).masterIcs;
  });
}

export function modifyAllOccurrences(change: EventChange): Promise<boolean> {
  const { originalOccurrenceStart, newStart: start, newEnd: end, isAllDay } = change;
  return saveEdit(change, change.description || localized('Edit recurring event'), ics =>
    ICSEventHelpers.moveSeries(ics, originalOccurrenceStart, { start, end, isAllDay }),
  );
}

/** Takes one date out of the series. */
export async function excludeOccurrence(
  event: Event,
  start: number,
  isAllDay: boolean,
): Promise<void> {
  const { recurrenceStart: newStart, recurrenceEnd: newEnd } = event;
  const exclude = (ics: string) => ICSEventHelpers.addExclusionDate(ics, start, isAllDay);
  const dateAnswer = answerForDeletedDate(ChangingEvents.latest(event), start) ?? undefined;
  const options = { event, newStart, newEnd, tellsGuests: true, dateAnswer };
  await saveEdit(options, localized('Delete occurrence'), exclude);
}

/**
 * With all its dates.
 *
 * @param copies go with it, and come back with it
 */
export function deleteEvent(stored: Event, copies: readonly Event[] = []): void {
  const event = ChangingEvents.latest(stored);
  const { id: modelId, accountId } = event;
  const names = { modelName: 'Event', endpoint: '/events' };
  const tellsGuests = SendEventInviteTask.forDeleting(event) !== undefined;
  const formerAnswer = answerToOthers(event);
  const deletion = { modelId, ...names, accountId, event, tellsGuests, formerAnswer };
  const others = copies.map(copy => ({
    ...{ modelId: copy.id, ...names, accountId: copy.accountId, event: copy, isQuiet: true },
  }));
  Actions.queueTasks([deletion, ...others].map(each => new DestroyModelTask(each)));
}

interface EventEdit extends Pick<EventChange, 'event' | 'newStart' | 'newEnd'> {
  /** Without a question. */
  readonly tellsGuests?: boolean;
  readonly dateAnswer?: DateAnswer;
}

/**
 * Of two changes in quick succession the second begins with what the first has made. False when the person
 * has thought better of it.
 */
export async function saveEdit(
  { event, newStart, newEnd, tellsGuests, dateAnswer }: EventEdit,
  description: string,
  edit: (ics: string) => string,
): Promise<boolean> {
  const plan = () => editedMeeting(ChangingEvents.latest(event), edit);
  let planned = plan();
  if (planned.news.length > 0 && (await isColleagues(event)) && (await isAlsoPersons(event))) {
    // Guests would come at an hour of which the person's own calendar knows nothing.
    void AppEnv.showErrorDialog(localized('The event could not be saved'));
    return false;
  }
  if (planned.news.length > 0 && !tellsGuests) {
    const answer = await askAboutGuests(true);
    if (answer === 'cancel') return false;
    // Others may have changed it while the question stood there.
    planned = plan();
    if (answer === 'quietly') planned.news = [];
  }
  if (planned.isUnheard && !tellsGuests) {
    const mayGoOn = (await isColleagues(event))
      ? (await askAboutGuests(false)) === 'tell'
      : await askAboutOwnCopy();
    if (!mayGoOn) return false;
    planned = plan();
  }
  const { ics, recurrenceStart, recurrenceEnd } = ChangingEvents.latest(event);
  Object.assign(event, { ics: planned.ics, recurrenceStart: newStart, recurrenceEnd: newEnd });
  const undoData = { ics, recurrenceStart, recurrenceEnd };
  const news = planned.news.length > 0 ? planned.news : undefined;
  Actions.queueTask(
    SyncbackEventTask.forUpdating({ event, undoData, description, news, dateAnswer }),
  );
  return true;
}
