/*
 * Writes new times for an event and gives back the occurrence that results. changeTimes finds the
 * stored event behind an occurrence, leaves the change to modifyEventWithRecurringSupport, and
 * then computes the occurrences of the returned master to pick out the new one. A caller gets null
 * both when nothing changed and when it failed.
 */
import {
  DatabaseStore,
  Event,
  localized,
  modifyEventWithRecurringSupport,
  occurrencesForEvents,
  parseEventIdFromOccurrence,
  type EventOccurrence,
} from 'quenby-exports';

/** What the calendar itself does with events: it gives them other times. */

/** In seconds since 1970. */
export interface EventTimes {
  readonly start: number;
  readonly end: number;
}

export type TimeOperation = 'move' | 'resize';

/**
 * An occurrence has an id of its own, from which the id of the stored event must first be taken.
 */
const storedEvent = ({ id }: EventOccurrence) =>
  DatabaseStore.find<Event>(Event, parseEventIdFromOccurrence(id));

/** Gives the occurrence as it will be; null when nothing changes. */
export async function changeTimes(
  occurrence: EventOccurrence,
  { start, end }: EventTimes,
  operation: TimeOperation,
): Promise<EventOccurrence | null> {
  try {
    const event = await storedEvent(occurrence);
    // The event may be gone by now. That is only logged, without a dialog.
    if (!event) {
      console.warn(`Could not find event to update: ${occurrence.id}`);
      return null;
    }
    // Without a recurrenceIdStart the start before the change identifies the occurrence.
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
    // The window can also touch neighbouring occurrences, so only one with exactly the new start
    // counts.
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
