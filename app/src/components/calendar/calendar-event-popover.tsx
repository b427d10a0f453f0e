import { useEffect, useState } from 'react';
import { createCalendarEvent } from '../../calendar/calendar-helpers';
import { ChangingEvents } from '../../calendar/changing-events';
import { deleteOccurrences } from '../../calendar/deleting-events';
import {
  editedDate,
  editedEvent,
  endedSeries,
  type EventForm,
  storedFields,
} from '../../calendar/event-form';
import { extractNotesFromDescription } from '../../calendar/event-notes';
import { type EventOccurrence, parseEventIdFromOccurrence } from '../../calendar/occurrences';
import { type RepeatOption, repeatOptionToRRule } from '../../calendar/repetition';
import { saveEdit } from '../../calendar/recurring-event-actions';
import {
  askToChangeAllDates,
  askToEndSeries,
  type RecurringAnswer,
  showRecurringEventDialog,
} from '../../calendar/recurring-event-dialog';
import { localTimeZone } from '../../dates/local-dates';
import { Actions } from '../../flux/actions';
import type { Account } from '../../flux/models/account';
import { Calendar } from '../../flux/models/calendar';
import { Event } from '../../flux/models/event';
import { AccountStore } from '../../flux/stores/account-store';
import { DatabaseStore } from '../../flux/stores/database-store';
import * as ICSEventHelpers from '../../ics-event-helpers';
import { localized } from '../../intl';
import { CalendarEventPopoverUnenditable } from './calendar-event-popover-unenditable';
import { CalendarSelector } from './calendar-selector';
import { EventEditor } from './event-editor';

export interface CalendarEventPopoverProps {
  readonly event: EventOccurrence;
  /** The event is still to be made, and has these calendars to choose from. */
  readonly isNewEvent?: boolean;
  readonly calendars?: readonly Calendar[];
  readonly accounts?: readonly Account[];
  /** Ids of hidden calendars. */
  readonly disabledCalendars?: readonly string[];
}

/** Shows an event, and lets the person change it or make a new one. */
export function CalendarEventPopover({ isNewEvent, ...props }: CalendarEventPopoverProps) {
  // The calendar has keys for the event. Above mail they would mean the conversation below.
  const hearsCommands = !AppEnv.isMainWindow();
  return (
    <div className={hearsCommands ? 'key-commands-region' : undefined}>
      {isNewEvent ? <NewEvent {...props} /> : <ExistingEvent {...props} />}
    </div>
  );
}
CalendarEventPopover.displayName = 'CalendarEventPopover';

const closePopover = () => Actions.closePopover();

const formFor = (event: EventOccurrence): EventForm => ({
  title: event.title,
  location: event.location,
  attendees: event.attendees,
  start: event.start,
  end: event.end,
  allDay: event.isAllDay,
  notes: extractNotesFromDescription(event.description),
  repeat: 'none',
  showAs: 'busy',
  timezone: localTimeZone(),
  // Telephones would ring the night before.
  alert: event.isAllDay ? 'none' : '10min',
});

function NewEvent({
  event,
  calendars,
  accounts,
  disabledCalendars = [],
}: CalendarEventPopoverProps) {
  const [{ calendarId, accountId }, choose] = useState(event);
  const create = async (form: EventForm) => {
    closePopover();
    void createCalendarEvent({
      summary: form.title || localized('New Event'),
      start: new Date(form.start * 1000),
      end: new Date(form.end * 1000),
      isAllDay: form.allDay,
      calendarId,
      accountId,
      timezone: form.timezone,
      description: form.notes || undefined,
      location: form.location || undefined,
      attendees: form.attendees.map(({ email, name }) => ({ email, name })),
      recurrenceRule: repeatOptionToRRule(form.repeat),
      alarm: form.alert,
      showAs: form.showAs,
    });
    return true;
  };
  const selector = calendars && accounts && (
    <CalendarSelector
      {...{ calendars, accounts, disabledCalendars }}
      selectedCalendarId={calendarId}
      onChange={(id, account) => choose({ ...event, calendarId: id, accountId: account })}
    />
  );
  return (
    <EventEditor
      initial={formFor(event)}
      calendar={selector}
      onSave={create}
      onCancel={closePopover}
    />
  );
}

function ExistingEvent({ event }: Pick<CalendarEventPopoverProps, 'event'>) {
  const isReadOnly = useReadOnly(event.calendarId);
  const [edited, setEdited] = useState<EventForm | null>(null);
  const [isOwnRow, setOwnRow] = useState(false);
  const edit = async () => {
    const form = formFor(event);
    try {
      const stored = await findStored(event);
      setOwnRow(Boolean(stored?.recurrenceId));
      setEdited(stored ? { ...form, ...storedFields(stored, event, form.timezone) } : form);
    } catch {
      // What a text does not tell stays out of it, unless the person chooses it.
      setEdited(form);
    }
  };
  if (!edited) {
    const hasSeveralAccounts = AccountStore.accounts().length > 1;
    return (
      <CalendarEventPopoverUnenditable
        event={event}
        account={hasSeveralAccounts ? AccountStore.accountForId(event.accountId)?.label : undefined}
        onEdit={isReadOnly ? undefined : () => void edit()}
        onDelete={isReadOnly ? undefined : () => void remove(event)}
      />
    );
  }
  const save = async (form: EventForm) => {
    try {
      const isSaved = await saveExisting(event, edited, form);
      if (isSaved) closePopover();
      return isSaved;
    } catch (error) {
      tellOfFailure((error as Error).message);
      return false;
    }
  };
  return (
    <EventEditor initial={edited} canRepeat={!isOwnRow} onSave={save} onCancel={closePopover} />
  );
}

/** Telephones have no key for it. */
async function remove(event: EventOccurrence): Promise<void> {
  const deleted = await deleteOccurrences([event]);
  if (deleted.size > 0) closePopover();
}

/** Until it is known, nothing can be changed. */
function useReadOnly(calendarId: string): boolean {
  const [isReadOnly, setReadOnly] = useState(true);
  useEffect(() => {
    let isShown = true;
    void DatabaseStore.find(Calendar, calendarId).then(calendar => {
      if (isShown) setReadOnly(calendar?.readOnly ?? true);
    });
    return () => void (isShown = false);
  }, [calendarId]);
  return isReadOnly;
}

const findStored = ({ id }: EventOccurrence) =>
  DatabaseStore.find(Event, parseEventIdFromOccurrence(id));

const tellOfFailure = (message: string) =>
  void AppEnv.showErrorDialog({ title: localized('The event could not be saved'), message });

/** Whether it is saved. Otherwise the form stays, with all that was typed. */
async function saveExisting(
  event: EventOccurrence,
  before: EventForm,
  after: EventForm,
): Promise<boolean> {
  const stored = await findStored(event);
  if (!stored) {
    console.error(`Could not find event with id ${event.id} to update`);
    tellOfFailure(localized('It has been deleted in the meantime.'));
    return false;
  }
  if (JSON.stringify(after) === JSON.stringify(before)) return true;
  const scheduledStart = event.recurrenceIdStart ?? event.start;
  const newRule = after.repeat === before.repeat ? undefined : after.repeat;
  const scope = await scopeOf(event, stored, scheduledStart, newRule);
  if (scope === 'cancel') return false;
  const edits: Record<typeof scope, (ics: string) => string> = {
    'this-occurrence': ics => editedDate(ics, scheduledStart, before, after),
    'until-this-occurrence': ics => endedSeries(ics, scheduledStart, before, after),
    'all-occurrences': ics => editedEvent(ics, before, after),
  };
  const description =
    scope === 'this-occurrence' ? localized('Edit occurrence') : localized('Edit event');
  const { start: newStart, end: newEnd } = after;
  const change = { event: stored, newStart, newEnd };
  return saveEdit(change, description, edits[scope]);
}

/** A new rule can only be for all dates, and a date with a text of its own is already by itself. */
async function scopeOf(
  { isException, title }: EventOccurrence,
  stored: Event,
  scheduledStart: number,
  newRule?: RepeatOption,
): Promise<RecurringAnswer | 'until-this-occurrence'> {
  const { ics, recurrenceId } = ChangingEvents.latest(stored);
  const ownScope = isException ? 'this-occurrence' : 'all-occurrences';
  if (recurrenceId || !ICSEventHelpers.isRecurringEvent(ics)) return ownScope;
  if (newRule === 'none') {
    return (await askToEndSeries(title)) ? 'until-this-occurrence' : 'cancel';
  }
  if (newRule) {
    const isForEarlierDates = ICSEventHelpers.hasEarlierDates(ics, scheduledStart);
    return !isForEarlierDates || (await askToChangeAllDates(title)) ? ownScope : 'cancel';
  }
  return isException ? ownScope : showRecurringEventDialog('edit', title);
}
