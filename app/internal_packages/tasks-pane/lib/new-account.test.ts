import { expect, it, vi } from 'vitest';
import type { Calendar } from 'quenby-exports';

const { calendars, queued, authedAt } = vi.hoisted(() => ({
  calendars: { tell: (_all: readonly Partial<Calendar>[]) => {} },
  queued: [] as object[],
  authedAt: { value: new Date() },
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/calendar/new-account')),
  AccountStore: { accounts: () => [{ id: 'ann', authedAt: authedAt.value }] },
  Actions: { queueTask: (task: object) => queued.push(task) },
  buildTodoICS: ({ title }: { title: string }) => title,
  Calendar: 'calendars',
  DatabaseStore: { findAll: (kind: unknown) => kind },
  SyncbackTodoTask: Object,
  Todo: Object,
  Utils: { generateTempId: () => 'local' },
}));
vi.mock('quenby-observables', () => ({
  fromQuery: (kind: unknown) => ({
    subscribe(tell: typeof calendars.tell) {
      if (kind === 'calendars') calendars.tell = tell;
    },
  }),
}));
vi.mock('quenby-store', () => import('../../../src/global/quenby-store'));

it('waits for the calendars of a new account, and of no other', async () => {
  const { TodoStore } = await import('./todo-store');
  const adding = TodoStore.createTodoSoon({ title: 'Buy bread' });
  calendars.tell([]);
  expect(queued).toEqual([]);
  calendars.tell([{ id: 'home', accountId: 'ann', path: 'home' }]);
  expect(await adding).toBe(true);
  expect(queued).toMatchObject([{ calendarId: 'home', todo: { ics: 'Buy bread' } }]);
  calendars.tell([]);
  authedAt.value = new Date(0);
  expect(await TodoStore.createTodoSoon({ title: 'Bake bread' })).toBe(false);
});
