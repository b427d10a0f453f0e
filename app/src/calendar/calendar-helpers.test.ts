/*
 * Tries the choice of editable calendars, the wait for them and the making of an event. The
 * stores, actions and queries are replaced, and the cases steer them through a few shared objects,
 * such as the subject with the calendars and the time that saving takes. These keep their values
 * from case to case.
 */
import { BehaviorSubject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import type { Calendar } from '../flux/models/calendar';
import {
  createCalendarEvent,
  editableCalendarsSoon,
  getEditableCalendars,
} from './calendar-helpers';

/**
 * vi.mock is moved above the imports, so what its factories use has to be hoisted too.
 * BehaviorSubject is not there yet at that point, hence the null until the first case.
 */
const { account, saving, shown, source } = vi.hoisted(() => ({
  saving: { takes: 0 },
  shown: vi.fn(),
  account: { id: 'a', authedAt: new Date() },
  source: { calendars: null as unknown as BehaviorSubject<readonly Partial<Calendar>[]> },
}));
vi.mock('../flux/stores/account-store', () => ({
  AccountStore: { accounts: () => [account, { id: 'b' }], accountForId: () => null },
}));
vi.mock('../flux/stores/database-store', () => ({
  DatabaseStore: { findAll: async () => source.calendars.value, findBy: async () => ({ id: 'e' }) },
}));
vi.mock('../flux/actions', () => ({ Actions: { queueTask() {}, focusCalendarEvent: shown } }));
vi.mock('../flux/stores/task-queue', () => ({
  TaskQueue: {
    waitForPerformRemote: () =>
      new Promise(resolve => setTimeout(resolve, saving.takes, { status: 'complete' })),
  },
}));
vi.mock('../flux/observables/sources', () => ({ fromQuery: () => source.calendars }));

const settings = { get: vi.fn() };
vi.stubGlobal('AppEnv', { config: settings });

it('waits for the calendars of a new account, and of no other', async () => {
  source.calendars = new BehaviorSubject<readonly Partial<Calendar>[]>([]);
  const coming = editableCalendarsSoon([]);
  const calendar = { id: 'home', readOnly: false };
  // A calendar that can only be read does not end the wait; the one 5 ms later does.
  setTimeout(() => source.calendars.next([{ id: 'feasts', readOnly: true }]));
  setTimeout(() => source.calendars.next([calendar]), 5);
  expect(await coming).toEqual([calendar]);

  source.calendars.next([]);
  // With a sign-in long ago nothing is waited for, and the empty list comes back.
  account.authedAt = new Date(0);
  expect(await editableCalendarsSoon([])).toEqual([]);
});

it('offers the calendars as they are listed, and those of colleagues last', () => {
  const calendar = (accountId: string, name: string, members: Partial<Calendar> = {}) =>
    ({ id: name, accountId, name, ...members }) as Calendar;
  const calendars = [
    calendar('b', 'Studio'),
    calendar('a', 'Choir', { order: 2 }),
    calendar('a', 'Kim', { isOthers: true }),
    calendar('a', 'Feasts', { readOnly: true }),
    calendar('a', 'Home', { order: 1 }),
    calendar('a', 'Hidden'),
  ];
  const offered = () => getEditableCalendars(calendars, ['Hidden']).map(({ name }) => name);
  // Feasts is read-only and Hidden is disabled, so both drop out; Kim comes last although its
  // account is first.
  expect(offered()).toEqual(['Home', 'Choir', 'Studio', 'Kim']);
  // New messages are written from there.
  settings.get.mockReturnValue('b');
  expect(offered()).toEqual(['Studio', 'Home', 'Choir', 'Kim']);
});

it.each([
  [2000, 1],
  // The server was away.
  [60_000, 0],
])('shows an event that was saved after %i ms %i times', async (duration, times) => {
  // Has to come before the call, so that saving and the measured wait both run on the faked clock.
  vi.useFakeTimers();
  saving.takes = duration;
  const [start, end] = [new Date(), new Date()];
  const event = { start, end, summary: 'Tea', isAllDay: false, calendarId: 'c', accountId: 'a' };
  const created = createCalendarEvent(event);
  // Awaiting the call first would hang, since saving ends only when this clock moves.
  await vi.advanceTimersByTimeAsync(duration);
  await created;
  expect(shown).toHaveBeenCalledTimes(times);
  shown.mockClear();
  vi.useRealTimers();
});
