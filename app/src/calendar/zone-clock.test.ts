import { expect, it } from 'vitest';
import { chosenInZone, shownInZone, withZone } from './zone-clock';

const at = (text: string) => Date.parse(text) / 1000;

it('keeps the clock time when the zone changes', () => {
  // Summer has begun there, and not here.
  const times = { start: at('2027-03-26T09:00+01:00'), end: at('2027-03-26T10:00+01:00') };
  expect(withZone({ ...times, timezone: 'Europe/Berlin' }, 'America/New_York')).toEqual({
    timezone: 'America/New_York',
    start: at('2027-03-26T09:00-04:00'),
    end: at('2027-03-26T10:00-04:00'),
  });
});

it('shows and takes the clock times of a zone', () => {
  const instant = at('2027-01-05T09:00+09:00');
  const shown = shownInZone(instant, 'Asia/Tokyo');
  expect(new Date(shown * 1000).getHours()).toBe(9);
  expect(chosenInZone(shown + 3600, 'Asia/Tokyo')).toBe(instant + 3600);
});
