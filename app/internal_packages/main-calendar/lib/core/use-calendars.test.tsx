// @vitest-environment jsdom
import { act } from 'react';
import { of } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { useCalendars } from './use-calendars';

/**
 * Hoisted, since the mock factories run before the rest of this module and need both objects. The
 * tests change them in place: the mocks hold on to these very objects.
 */
const { account, stored } = vi.hoisted(() => ({
  account: { id: 'a', authedAt: new Date() },
  stored: [] as object[],
}));
// The rules for new accounts and for the order are the real ones; the rest is reduced to what the
// hook touches.
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/calendar/new-account')),
  ...(await import('../../../../src/calendar/calendar-order')),
  AccountStore: {},
  Calendar: {},
  CalendarUtils: { isPhantomMasterCalendar: () => false },
  DatabaseStore: { findAll: () => [] },
  setCalendarColors() {},
}));
vi.mock('quenby-observables', () => ({
  // Read at each subscription, and delivered at once, so the first drawing already has its result.
  fromQuery: () => of(stored),
  fromStore: () => of({ accounts: () => [account, { id: 'b' }] }),
  fromConfig: () => of(undefined),
}));

afterEach(() => {
  removeRendered();
  vi.useRealTimers();
});

it.each([
  ['just', 0, false],
  ['long ago', 3_600_000, true],
])('knows that there are none when the account was added %s', (_when, age, isKnown) => {
  // Also stops the clock, so the account's age is exactly the one given.
  vi.useFakeTimers();
  vi.stubGlobal('AppEnv', { config: { get: () => undefined } });
  account.authedAt = new Date(Date.now() - age);
  let areLoaded = false;
  const Calendars = () => {
    ({ areLoaded } = useCalendars());
    return null;
  };
  render(<Calendars />);
  expect(areLoaded).toBe(isKnown);
  // Lets the wait for a new account's calendars run out; nothing else is delivered meanwhile.
  act(() => void vi.advanceTimersByTime(20_000));
  expect(areLoaded).toBe(true);
});

it('has the calendars in the order of their accounts', () => {
  const calendar = (accountId: string, name: string) => ({ accountId, name });
  // Neither accounts nor names are in order here, so the expected list cannot come from the order
  // of storing.
  stored.push(calendar('b', 'Studio'), calendar('a', 'Home'), calendar('a', 'Choir'));
  let names: string[] = [];
  const Calendars = () => {
    names = useCalendars().calendars.map(({ name }) => name);
    return null;
  };
  render(<Calendars />);
  expect(names).toEqual(['Choir', 'Home', 'Studio']);
});
