// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { LocalDateFormat } from '../dates/local-dates';
import { useMomentOnClock } from './use-moment-on-clock';

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  vi.useFakeTimers({ now: new Date('2027-01-04T12:00Z') });
});
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

it('keeps to the same day when the computer has come to another zone', () => {
  const day = new LocalDateFormat({ weekday: 'long', hour: 'numeric' });
  const Day = () => {
    // A midnight, which is the evening before in New York.
    const { moment, zone } = useMomentOnClock(() => new Date('2027-01-03T23:00Z'));
    return `${day.format(moment)}, ${zone}`;
  };
  const { container } = render(<Day />);
  // Newer versions of Node.js write a comma behind the day.
  expect(container.textContent).toMatch(/^Monday,? 12 AM, Europe\/Berlin$/);
  vi.stubEnv('TZ', 'America/New_York');
  act(() => void vi.advanceTimersByTime(60_000));
  expect(container.textContent).toMatch(/^Monday,? 12 AM, America\/New_York$/);
});

it.each([
  ['2027-01-04T09:00', '2027-01-05T08:30'],
  ['2027-01-06T09:00', '2027-01-06T09:00'], // whoever has turned the page stays there
])('shows, after a night with %s in view, %s', (chosen, shown) => {
  const Day = () => String(useMomentOnClock(() => new Date(chosen)).moment);
  const { container } = render(<Day />);
  vi.setSystemTime(new Date('2027-01-05T08:29'));
  act(() => void vi.advanceTimersByTime(60_000));
  expect(container.textContent).toBe(String(new Date(shown)));
});
