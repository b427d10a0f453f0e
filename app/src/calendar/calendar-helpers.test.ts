import { BehaviorSubject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import type { Calendar } from '../flux/models/calendar';
import { editableCalendarsSoon } from './calendar-helpers';

const { account, source } = vi.hoisted(() => ({
  account: { authedAt: new Date() },
  source: { calendars: null as unknown as BehaviorSubject<readonly Partial<Calendar>[]> },
}));
vi.mock('../flux/stores/account-store', () => ({ AccountStore: { accounts: () => [account] } }));
vi.mock('../flux/stores/database-store', () => ({
  DatabaseStore: { findAll: async () => source.calendars.value },
}));
vi.mock('../flux/stores/task-queue', () => ({}));
vi.mock('../flux/observables/sources', () => ({ fromQuery: () => source.calendars }));

it('waits for the calendars of a new account, and of no other', async () => {
  source.calendars = new BehaviorSubject<readonly Partial<Calendar>[]>([]);
  const coming = editableCalendarsSoon([]);
  const calendar = { id: 'home', readOnly: false };
  setTimeout(() => source.calendars.next([{ id: 'feasts', readOnly: true }]));
  setTimeout(() => source.calendars.next([calendar]), 5);
  expect(await coming).toEqual([calendar]);

  source.calendars.next([]);
  account.authedAt = new Date(0);
  expect(await editableCalendarsSoon([])).toEqual([]);
});
