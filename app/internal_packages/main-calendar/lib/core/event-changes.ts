import {
  DatabaseStore,
  Event,
  ICSEventHelpers,
  Platform,
  copiesOfOwnGuests,
  deleteEvent,
  excludeOccurrence,
  isAlsoPersons,
  isColleagues,
  localized,
  modifyEventWithRecurringSupport,
  noteOwnDeletion,
  occurrenceKey,
  occurrencesForEvents,
  parseEventIdFromOccurrence,
  showRecurringEventDialog,
  type EventOccurrence,
} from 'quenby-exports';

/** What the calendar itself does with events: it deletes them, and gives them other times. */

/** In seconds since 1970. */
export interface EventTimes {
  readonly start: number;
  readonly end: number;
}

export type TimeOperation = 'move' | 'resize';

const storedEvent = ({ id }: EventOccurrence) =>
  DatabaseStore.find<Event>(Event, parseEventIdFromOccurrence(id));

/**
 * One after the other, since each may ask whether its whole series is meant. Gives the keys of those that
 * go.
 */
export async function deleteOccurrences(
  occurrences: readonly EventOccurrence[],
): Promise<ReadonlySet<string>> {
  const { response } = await Platform.dialogBridge.showMessageBox({
    type: 'warning',
    message: localized('Delete or decline these events?'),
    detail: localized(
      'Are you sure you want to delete or decline invitations for the selected event(s)?',
    ),
    buttons: [localized('Delete'), localized('Cancel')],
    defaultId: 0,
    cancelId: 1,
  });
  const deleted = new Set<string>();
  if (response !== 0) return deleted;
  for (const occurrence of occurrences) {
    try {
      if (await deleteOccurrence(occurrence)) deleted.add(occurrenceKey(occurrence));
    } catch (error) {
      console.error('Failed to delete event:', error);
      void AppEnv.showErrorDialog({
        title: localized('Delete Failed'),
        message: localized('Failed to delete the event. Please try again.'),
      });
    }
  }
  return deleted;
}

/** False when the person has thought better of it, or it has to stay. */
async function deleteOccurrence(occurrence: EventOccurrence): Promise<boolean> {
  const event = await storedEvent(occurrence);
  if (!event) {
    console.warn(`Could not find event to delete: ${occurrence.id}`);
    return true;
  }
  const isInOwn = !(await isColleagues(event));
  if (!isInOwn && (await isAlsoPersons(event))) {
    void AppEnv.showErrorDialog(localized('The event could not be deleted'));
    return false;
  }
  if (isSeries(event)) {
    const answer = await showRecurringEventDialog('delete', occurrence.title);
    if (answer === 'cancel') return false;
    if (answer === 'this-occurrence') {
      const { start, recurrenceIdStart = start, isAllDay } = occurrence;
      await excludeOccurrence(event, recurrenceIdStart, isAllDay);
      return true;
    }
  }
  if (isInOwn) noteOwnDeletion(event);
  deleteEvent(event, await copiesOfOwnGuests(event));
  return true;
}

function isSeries({ ics, recurrenceId }: Event): boolean {
  try {
    return !recurrenceId && ICSEventHelpers.isRecurringEvent(ics);
  } catch {
    // A text that nobody can read can still be deleted.
    return false;
  }
}

/** Gives the occurrence as it will be; null when nothing changes. */
export async function changeTimes(
  occurrence: EventOccurrence,
  { start, end }: EventTimes,
  operation: TimeOperation,
): Promise<EventOccurrence | null> {
  try {
    const event = await storedEvent(occurrence);
    if (!event) {
      console.warn(`Could not find event to update: ${occurrence.id}`);
      return null;
    }
    const { isAllDay, isException, recurrenceIdStart = occurrence.start, title } = occurrence;
    const change = {
      event,
      isAllDay,
      isException,
      newStart: start,
      newEnd: end,
      originalOccurrenceStart: recurrenceIdStart,
      description: operation === 'move' ? localized('Move event') : localized('Resize event'),
    };
    const { masterEvent } = await modifyEventWithRecurringSupport(change, operation, title);
    if (!masterEvent) return null;
    const window = { startUnix: start, endUnix: end };
    return occurrencesForEvents([masterEvent], window).find(each => each.start === start) ?? null;
  } catch (error) {
    console.error('Failed to change the times of an event:', error);
    void AppEnv.showErrorDialog({
      title: localized('Update Failed'),
      message: localized('Failed to update the event. Please try again.'),
    });
    return null;
  }
}
