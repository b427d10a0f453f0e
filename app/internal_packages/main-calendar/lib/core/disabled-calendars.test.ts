/*
 * Checks the change to the new settings key and the toggling of calendars, with a map in place of
 * the app's settings.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { migrateDisabledCalendarsKey, toggleCalendar } from './disabled-calendars';

const settings = new Map<string, unknown>();
const config = {
  get: (key: string) => settings.get(key),
  set: (key: string, value: unknown) => settings.set(key, value),
};

// The functions look up AppEnv only when they are called, so it is early enough to set it here,
// after the import.
beforeEach(() => {
  settings.clear();
  vi.stubGlobal('AppEnv', { config });
});

it.each([
  ['takes over', ['a'], undefined, ['a']],
  ['takes over an empty list too', [], undefined, []],
  ['keeps what was chosen since', ['a'], ['b'], ['b']],
  ['needs no former list', undefined, undefined, undefined],
])('%s', (_, former, current, expected) => {
  settings.set('pellamy.disabledCalendars', former);
  settings.set('quenby.disabledCalendars', current);
  migrateDisabledCalendarsKey();
  expect(settings.get('quenby.disabledCalendars')).toEqual(expected);
  // The former list must stay as it was, also after it has been copied.
  expect(settings.get('pellamy.disabledCalendars')).toEqual(former);
});

it('hides a calendar, and shows it again', () => {
  toggleCalendar('a');
  toggleCalendar('b');
  toggleCalendar('a');
  // Two toggles cancel out for a, while b keeps its one.
  expect(settings.get('quenby.disabledCalendars')).toEqual(['b']);
});
