import { Actions } from '../flux/actions';
import type { Event } from '../flux/models/event';
import { DestroyModelTask } from '../flux/tasks/destroy-model-task';
import { SendEventInviteTask } from '../flux/tasks/send-event-invite-task';
import { SyncbackEventTask } from '../flux/tasks/syncback-event-task';
import * as ICSEventHelpers from '../ics-event-helpers';
import { localized } from '../intl';
import { ChangingEvents } from './changing-events';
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
    if (answer === 'cancel') return { success: false, cancelled: true };
    if (answer === 'all-occurrences') modifyAllOccurrences(change);
    else createOccurrenceException(change);
  } else if (isException && !isOwnRow) {
    createOccurrenceException(change);
  } else {
    modifySimpleEvent(change);
  }
  return { success: true, masterEvent: event };
}

export function modifySimpleEvent(change: EventChange): void {
  const { newStart: start, newEnd: end, isAllDay } = change;
  saveEdit(change, change.description || localized('Edit event'), ics =>
    ICSEventHelpers.updateEventTimes(ics, { start, end, isAllDay }),
  );
}

/** What the date says beside its times stays, if it had a text of its own. */
export function createOccurrenceException(change: EventChange): void {
  const { originalOccurrenceStart, newStart, newEnd, isAllDay } = change;
  saveEdit(change, change.description || localized('Edit occurrence'), ics => {
    const args = [originalOccurrenceStart, newStart, newEnd, isAllDay] as const;
    return ICSEventHelpers.createRecurrenceException(ics, ...args).masterIcs;
  });
}

export function modifyAllOccurrences(change: EventChange): void {
  const { originalOccurrenceStart, newStart: start, newEnd: end, isAllDay } = change;
  saveEdit(change, change.description || localized('Edit recurring event'), ics =>
    ICSEventHelpers.moveSeries(ics, originalOccurrenceStart, { start, end, isAllDay }),
  );
}

/** Takes one date out of the series. */
export function excludeOccurrence(event: Event, start: number, isAllDay: boolean): void {
  const { recurrenceStart: newStart, recurrenceEnd: newEnd } = event;
  saveEdit({ event, newStart, newEnd }, localized('Delete occurrence'), ics =>
    ICSEventHelpers.addExclusionDate(ics, start, isAllDay),
  );
}

/** With all its dates. */
export function deleteEvent(stored: Event): void {
  const event = ChangingEvents.latest(stored);
  const { id: modelId, accountId } = event;
  const names = { modelName: 'Event', endpoint: '/events' };
  const tellsGuests = SendEventInviteTask.forDeleting(event) !== undefined;
  Actions.queueTask(new DestroyModelTask({ modelId, ...names, accountId, event, tellsGuests }));
}

/** Of two changes in quick succession the second begins with what the first has made. */
export function saveEdit(
  { event, newStart, newEnd }: Pick<EventChange, 'event' | 'newStart' | 'newEnd'>,
  description: string,
  edit: (ics: string) => string,
): void {
  const { ics, recurrenceStart, recurrenceEnd } = ChangingEvents.latest(event);
  Object.assign(event, { ics: edit(ics), recurrenceStart: newStart, recurrenceEnd: newEnd });
  const undoData = { ics, recurrenceStart, recurrenceEnd };
  Actions.queueTask(SyncbackEventTask.forUpdating({ event, undoData, description }));
}
