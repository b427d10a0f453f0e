import { expect, it, vi } from 'vitest';
import { timeTextInAgenda } from './event-time-text';

vi.stubGlobal('AppEnv', { config: { get: () => false } });

const at = (day: number, hour: number) => new Date(2024, 4, day, hour).getTime() / 1000;

it.each([
  ['a lunch', at(6, 12), at(6, 13), '12:00 PM – 1:00 PM'],
  ['an evening until midnight', at(6, 20), at(7, 0), '8:00 PM – 12:00 AM'],
  ['a night train', at(6, 21), at(7, 7), 'May 6, 9:00 PM –\nMay 7, 7:00 AM'],
  ['a conference', at(6, 9), at(8, 17), 'May 6, 9:00 AM –\nMay 8, 5:00 PM'],
])('tells in the agenda when %s takes place', (_, start, end, text) => {
  expect(timeTextInAgenda({ start, end, isAllDay: false })).toBe(text);
});
