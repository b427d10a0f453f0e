import type { EventOccurrence } from 'quenby-exports';
import { expect, it, vi } from 'vitest';

vi.mock('quenby-exports', async () => ({ DateUtils: await import('../../../src/date-utils') }));
const { timeOfSuggestion } = await import('./search-events');

vi.stubGlobal('AppEnv', { config: { get: () => false } });

const at = (day: number, hour: number) => new Date(2024, 4, day, hour).getTime() / 1000;

it.each([
  ['ends the same day', at(6, 9), at(6, 10), false, 'Mon, May 6 · 9:00 AM - 10:00 AM'],
  ['ends after midnight', at(6, 22), at(7, 1), false, 'May 6, 10:00 PM - May 7, 1:00 AM'],
  ['takes a day', at(6, 0), at(7, 0), true, 'Mon, May 6, 2024'],
  ['takes three days', at(6, 0), at(9, 0), true, 'May 6 - May 8, 2024'],
])('tells when an event takes place that %s', (_, start, end, isAllDay, expected) => {
  expect(timeOfSuggestion({ start, end, isAllDay } as EventOccurrence)).toBe(expected);
});
