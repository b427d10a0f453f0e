/*
 * Checks how colours are chosen, mixed and parsed, and which domain a meeting's place or notes
 * lead to. The settings and the page's text colour are plain objects which the cases change as
 * they go. Only the cached theme colour is reset before each case, so a setting made in one stays
 * for the next.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { Calendar } from '../flux/models/calendar';
import {
  calcColor,
  calcEventColors,
  getColorCacheVersion,
  invalidateThemeTextColorCache,
  parseColor,
  setCalendarColors,
} from './calendar-colors';
import { extractMeetingDomain } from './meeting-services';

const settings = new Map<string, string>();
const element = { color: '' };

beforeEach(() => {
  vi.stubGlobal('AppEnv', { config: { get: (key: string) => settings.get(key) } });
  vi.stubGlobal('document', { querySelector: () => element });
  vi.stubGlobal('getComputedStyle', () => element);
  invalidateThemeTextColorCache();
});

it('gives each calendar its colours: chosen, from the server, or made from its id', () => {
  const colors = { band: 'rgb(188, 23, 207)', background: 'rgba(188, 23, 207, 0.15)' };
  expect(calcColor('abc')).toBe('hsl(294, 80%, 45%)');
  // Without a readable theme colour each channel is cut to 70 percent: 0.7 × 188 = 131.6, so 132.
  expect(calcEventColors('abc')).toEqual({ ...colors, text: 'rgb(132, 16, 145)' });
  // The failed reading is cached too, so white would go unnoticed without this. With it, red
  // becomes 0.4 × 188 + 0.6 × 255 = 228.2.
  invalidateThemeTextColorCache();
  element.color = 'rgb(255, 255, 255)';
  expect(calcEventColors('abc')).toEqual({ ...colors, text: 'rgb(228, 162, 236)' });

  const version = getColorCacheVersion();
  const calendars = [{ id: 'abc', color: 'teal' }] as Calendar[];
  setCalendarColors(calendars);
  setCalendarColors(calendars);
  // The second call brings nothing new, so only the first counts.
  expect(getColorCacheVersion()).toBe(version + 1);
  expect(calcEventColors('abc')).toEqual({ band: 'teal', background: 'teal', text: 'inherit' });
  settings.set('calendar.colors.abc', '#0a0');
  expect(calcEventColors('abc').band).toBe('rgb(0, 170, 0)');
});

it.each([
  ['#ff000080', { r: 255, g: 0, b: 0, a: 128 / 255 }],
  ['#1234', null],
  ['RGBA( 1 , 2,3 , 0.5 )', { r: 1, g: 2, b: 3, a: 0.5 }],
  ['hsl(0, 0%, 50%)', { r: 128, g: 128, b: 128, a: 1 }],
])('reads the colour %s', (text, color) => {
  expect(parseColor(text)).toEqual(color);
});

it.each([
  ['https://WWW.Example.org:8080/room', '', 'example.org:8080'],
  ['', 'Join: https://us02web.zoom.us/j/1', 'zoom.us'],
  ['Room 4', 'https://example.org/agenda', null],
])('%j with the notes %j meets at %j', (location, description, expected) => {
  expect(extractMeetingDomain(location, description)).toBe(expected);
});
