/** Ids of the calendars whose events are hidden. */
export const DISABLED_CALENDARS = 'quenby.disabledCalendars';
const FORMER_KEY = 'pellamy.disabledCalendars';

export const getDisabledCalendars = (): readonly string[] =>
  AppEnv.config.get(DISABLED_CALENDARS) ?? [];

/** Somebody who comes from an earlier version keeps the calendars hidden that were so there. */
export function migrateDisabledCalendarsKey(): void {
  const former = AppEnv.config.get(FORMER_KEY);
  if (!former || AppEnv.config.get(DISABLED_CALENDARS) !== undefined) return;
  AppEnv.config.set(DISABLED_CALENDARS, former);
}

export function toggleCalendar(id: string): void {
  const disabled = getDisabledCalendars();
  const next = disabled.includes(id) ? disabled.filter(other => other !== id) : [...disabled, id];
  AppEnv.config.set(DISABLED_CALENDARS, next);
}
