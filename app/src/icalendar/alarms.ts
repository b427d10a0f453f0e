import ICAL from 'ical.js';
import { clockValue } from './edited-text';
import { instantOf } from './time-zones';

/** What an event's or a task's text says of reminders. */

export const ALARM_TRIGGERS: Readonly<Record<string, string | null>> = {
  none: null,
  '5min': '-PT5M',
  '10min': '-PT10M',
  '15min': '-PT15M',
  '30min': '-PT30M',
  '1hour': '-PT1H',
  '2hours': '-PT2H',
  '1day': '-P1D',
  '2days': '-P2D',
  '1week': '-P1W',
};
export const TRIGGER_ALARMS: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(ALARM_TRIGGERS).flatMap(([key, trigger]) => (trigger ? [[trigger, key]] : [])),
);

const actionOf = (alarm: ICAL.Component) =>
  String(alarm.getFirstPropertyValue('action')).toUpperCase();

/** Without Apple's word that there is none, which is an alarm in a year long past. */
const alarmsOf = (component: ICAL.Component): ICAL.Component[] =>
  component.getAllSubcomponents('valarm').filter(alarm => actionOf(alarm) !== 'NONE');

/** Of several the one that the person is shown, and changes. */
export function shownAlarm(event: ICAL.Component): ICAL.Component | undefined {
  const alarms = alarmsOf(event);
  return alarms.find(alarm => keyOf(alarm)) ?? alarms[0];
}

/** As which of `ALARM_TRIGGERS` it can be chosen. An hour can be written as 60 minutes. */
export function keyOf(alarm: ICAL.Component): string | undefined {
  const trigger = alarm.getFirstProperty('trigger');
  const offset = trigger?.getFirstValue();
  const isFromEnd = String(trigger?.getParameter('related')).toUpperCase() === 'END';
  if (!(offset instanceof ICAL.Duration) || isFromEnd) return undefined;
  const found = Object.entries(TRIGGER_ALARMS).find(
    ([written]) => ICAL.Duration.fromString(written).toSeconds() === offset.toSeconds(),
  );
  return found?.[1];
}

/** Puts another in the place of the one that shows; "none" leaves none at all. */
export function writeAlarm(event: ICAL.Component, key: string): void {
  const shown = shownAlarm(event);
  const others = alarmsOf(event).filter(alarm => alarm !== shown && keyOf(alarm) !== key);
  if (!ALARM_TRIGGERS[key]) {
    for (const alarm of alarmsOf(event)) event.removeSubcomponent(alarm);
    return;
  }
  event.removeAllSubcomponents('valarm');
  // First, so that it shows from now on.
  addAlarm(event, key);
  for (const alarm of others) event.addSubcomponent(alarm);
}

export function addAlarm(event: ICAL.Component, key: string): void {
  const trigger = ALARM_TRIGGERS[key];
  if (!trigger) return;
  const alarm = new ICAL.Component('valarm');
  alarm.addPropertyWithValue('action', 'DISPLAY');
  const summary = event.getFirstPropertyValue('summary');
  alarm.addPropertyWithValue('description', String(summary || 'Reminder'));
  alarm.addPropertyWithValue('trigger', ICAL.Duration.fromString(trigger));
  event.addSubcomponent(alarm);
}

/** Those that ring at a moment of their own, and not some time before the event, go along with it. */
export function moveAlarms(component: ICAL.Component, seconds: number): void {
  if (seconds === 0) return;
  for (const alarm of alarmsOf(component)) {
    const trigger = alarm.getFirstProperty('trigger');
    const moment = trigger?.getFirstValue();
    if (!trigger || !(moment instanceof ICAL.Time)) continue;
    trigger.setValue(clockValue(instantOf(moment) + seconds, ICAL.Timezone.utcTimezone));
  }
}
