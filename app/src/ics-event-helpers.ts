/** What the hub offers as `ICSEventHelpers`: builds and changes the iCalendar texts of events. */
export { ALARM_TRIGGERS, TRIGGER_ALARMS } from './icalendar/alarms';
export {
  createICSString,
  generateUID,
  getEventAlarm,
  getEventShowAs,
  getEventTimezone,
  setEventAlarm,
  setEventShowAs,
  updateAttendees,
  updateEventProperty,
  updateEventTimes,
} from './icalendar/event-text';
export { endSeries, hasEarlierDates } from './icalendar/series-end';
export {
  addExclusionDate,
  applyEditsToException,
  createRecurrenceException,
  getRecurrenceInfo,
  isRecurringEvent,
  moveSeries,
  shiftInlineExceptions,
  textOfDate,
  updateRecurrenceRule,
  updateRecurringEventTimes,
} from './icalendar/series-text';
export { createVTIMEZONEString } from './icalendar/zone-text';
