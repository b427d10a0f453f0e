import type { Event } from '../flux/models/event';
import { attendeesIn, isAmong, type Invitee, type ShowAs } from '../icalendar/event-text';
import * as ICSEventHelpers from '../ics-event-helpers';
import { localized } from '../intl';
import type { EventAttendee, EventOccurrence } from './occurrences';
import { reminderText } from './reminder-text';
import {
  type RepeatOption,
  type Repetition,
  repeatOptionToRRule,
  repetitionOf,
} from './repetition';

/** What the editor of an event shows, and what of it goes into the event's text. */
export interface EventForm {
  readonly title: string;
  readonly location: string;
  /** As plain text. */
  readonly notes: string;
  /** In seconds since 1970. */
  readonly start: number;
  /** Of whole days, the midnight after the last one. */
  readonly end: number;
  readonly allDay: boolean;
  readonly attendees: readonly EventAttendee[];
  readonly repeat: RepeatOption;
  /** What the event's rule says where that is none of the options. */
  readonly ownRule?: string;
  /** A key of `ICSEventHelpers.ALARM_TRIGGERS`, or "other" for what can only be kept. */
  readonly alert: string;
  /** What another reminder says. */
  readonly ownAlert?: string;
  readonly showAs: ShowAs;
  readonly timezone: string;
}

type StoredFields = Repetition & Pick<EventForm, 'alert' | 'ownAlert' | 'showAs' | 'timezone'>;

/** What an occurrence does not tell of itself. */
export function storedFields(
  { ics }: Event,
  { recurrenceIdStart }: EventOccurrence,
  localZone: string,
): StoredFields {
  const own =
    recurrenceIdStart === undefined ? ics : ICSEventHelpers.textOfDate(ics, recurrenceIdStart);
  return {
    ...repetitionOf(ics),
    ...reminderOf(own),
    showAs: ICSEventHelpers.getEventShowAs(own),
    timezone: ICSEventHelpers.getEventTimezone(own) ?? localZone,
  };
}

function reminderOf(ics: string): Pick<EventForm, 'alert' | 'ownAlert'> {
  const alert = ICSEventHelpers.getEventAlarm(ics);
  const ownAlert = alert === 'none' ? reminderText(ics) : undefined;
  return ownAlert === undefined ? { alert } : { alert: 'other', ownAlert };
}

/** What the person has written or chosen. The rest of the event is not touched. */
interface EventChanges {
  readonly summary?: string;
  readonly location?: string;
  readonly description?: string;
  readonly attendees?: readonly EventAttendee[];
  readonly alarm?: string;
  readonly showAs?: ShowAs;
  readonly repeat?: RepeatOption;
  readonly hasNewTimes: boolean;
  /** Only where the times have to be written by it. */
  readonly timezone?: string;
}

function changesIn(before: EventForm, after: EventForm): EventChanges {
  const changed = <Key extends keyof EventForm>(key: Key) =>
    after[key] === before[key] ? undefined : after[key];
  const isNewlyTimed = before.allDay && !after.allDay;
  // By UTC, an event that begins to repeat would come an hour later in summer.
  const isNewSeries = before.repeat === 'none' && after.repeat !== 'none';
  const needsZone = isNewlyTimed || isNewSeries || after.timezone !== before.timezone;
  return {
    summary: changed('title') === undefined ? undefined : after.title || localized('New Event'),
    location: changed('location'),
    description: changed('notes'),
    attendees: changed('attendees'),
    alarm: changed('alert'),
    showAs: changed('showAs'),
    repeat: changed('repeat'),
    hasNewTimes:
      after.start !== before.start || after.end !== before.end || after.allDay !== before.allDay,
    timezone: needsZone && !after.allDay ? after.timezone : undefined,
  };
}

/** The text of an event, or of all dates of a series, with what was changed at one of them. */
export function editedEvent(ics: string, before: EventForm, after: EventForm): string {
  const { attendees, alarm, showAs, hasNewTimes, timezone, ...changes } = changesIn(before, after);
  let text = ics;
  for (const name of ['summary', 'location', 'description'] as const) {
    const value = changes[name];
    if (value !== undefined) text = ICSEventHelpers.updateEventProperty(text, name, value);
  }
  if (attendees) {
    text = ICSEventHelpers.updateAttendees(text, withNewGuests(text, before.attendees, attendees));
  }
  if (alarm) text = ICSEventHelpers.setEventAlarm(text, alarm);
  if (showAs) text = ICSEventHelpers.setEventShowAs(text, showAs);
  if (hasNewTimes || timezone) {
    const times = { start: after.start, end: after.end, isAllDay: after.allDay, timezone };
    text = ICSEventHelpers.isRecurringEvent(text)
      ? ICSEventHelpers.moveSeries(text, before.start, times)
      : ICSEventHelpers.updateEventTimes(text, times);
  }
  return withRule(text, changes.repeat);
}

/** The text of a series in which one date has what was changed. A new rule concerns them all. */
export function editedDate(
  ics: string,
  scheduledStart: number,
  before: EventForm,
  after: EventForm,
): string {
  const { repeat, hasNewTimes, attendees, ...changes } = changesIn(before, after);
  const { masterIcs, recurrenceId } = ICSEventHelpers.createRecurrenceException(
    ...([ics, scheduledStart, after.start, after.end, after.allDay] as const),
  );
  const date = ICSEventHelpers.textOfDate(masterIcs, scheduledStart);
  const edits = {
    ...changes,
    attendees: attendees && withNewGuests(date, before.attendees, attendees),
  };
  return withRule(ICSEventHelpers.applyEditsToException(masterIcs, recurrenceId, edits), repeat);
}

/** Others may have invited somebody since the form was opened, and guests may have answered. */
function withNewGuests(ics: string, before: Guests, after: Guests): Guests {
  const invited = attendeesIn(ics);
  return [
    ...invited.filter(guest => isAmong(after, guest) || !isAmong(before, guest)),
    ...after.filter(guest => !isAmong(before, guest) && !isAmong(invited, guest)),
  ];
}

type Guests = readonly Invitee[];

/** The text of a series that ends with one of its dates. What else was changed concerns this date alone. */
export function endedSeries(
  ics: string,
  scheduledStart: number,
  before: EventForm,
  after: EventForm,
): string {
  const ended = ICSEventHelpers.endSeries(ics, scheduledStart);
  const others = { ...after, repeat: before.repeat };
  if (JSON.stringify(others) === JSON.stringify(before)) return ended;
  return ICSEventHelpers.isRecurringEvent(ended)
    ? editedDate(ended, scheduledStart, before, others)
    : editedEvent(ended, before, others);
}

const withRule = (ics: string, repeat: RepeatOption | undefined) =>
  repeat ? ICSEventHelpers.updateRecurrenceRule(ics, repeatOptionToRRule(repeat)) : ics;
