/*
 * Finds the colour of a calendar and makes the fill, band and text of its event boxes from it. A
 * colour chosen in the settings wins over the server's, and without either one is made from the
 * calendar's id. The text colour is mixed with that of the theme, which is read from the page once
 * and kept until it is invalidated. Server colours stay here between calls, and a number rises
 * when they change.
 */
import type { Calendar } from '../flux/models/calendar';
import { hueForString } from '../flux/models/utils';

/** The colours of calendars, and of the boxes of their events. */

interface Color {
  readonly r: number;
  readonly g: number;
  readonly b: number;
  readonly a: number;
}

export interface EventColors {
  /** The fill of a box. */
  readonly background: string;
  readonly band: string;
  readonly text: string;
}

/** As their servers have them. */
const serverColors = new Map<string, string>();
let version = 0;
/** undefined until somebody asks for it; null when it cannot be read. */
let themeTextColor: Color | null | undefined;

export function setCalendarColors(calendars: readonly Calendar[]): void {
  let hasChanged = false;
  for (const { id, color } of calendars) {
    // A missing and an empty colour count as the same, so a calendar without one does not raise
    // the version on every call.
    if ((color || undefined) === serverColors.get(id)) continue;
    hasChanged = true;
    if (color) serverColors.set(id, color);
    else serverColors.delete(id);
  }
  if (hasChanged) version += 1;
}

/** Another number means that boxes have to be drawn anew. */
export const getColorCacheVersion = () => version;

export function calcColor(calendarId: string): string {
  const chosen: unknown = AppEnv.config.get(`calendar.colors.${calendarId}`);
  if (typeof chosen === 'string' && chosen) return chosen;
  return serverColors.get(calendarId) ?? `hsl(${hueForString(calendarId)}, 80%, 45%)`;
}

export function calcEventColors(calendarId: string): EventColors {
  const base = calcColor(calendarId);
  const color = parseColor(base);
  // Names such as "teal" cannot be split into channels, so they fill the box undiluted.
  if (!color) return { background: base, band: base, text: 'inherit' };
  const { r, g, b } = color;
  const theme = getThemeTextColor();
  const mixed = (channel: 'r' | 'g' | 'b') =>
    Math.round(theme ? 0.4 * color[channel] + 0.6 * theme[channel] : 0.7 * color[channel]);
  return {
    background: `rgba(${r}, ${g}, ${b}, 0.15)`,
    band: `rgb(${r}, ${g}, ${b})`,
    text: `rgb(${mixed('r')}, ${mixed('g')}, ${mixed('b')})`,
  };
}

/** After a change of the theme. */
export function invalidateThemeTextColorCache(): void {
  themeTextColor = undefined;
}

function getThemeTextColor(): Color | null {
  // A null is an answer too and is kept, so the page is not searched again for each event.
  if (themeTextColor === undefined) {
    const calendar = document.querySelector('.quenby-calendar');
    themeTextColor = calendar && parseColor(getComputedStyle(calendar).color);
  }
  return themeTextColor;
}

const NUMBER = String.raw`\s*(\d+(?:\.\d+)?)`;
const RGB = new RegExp(
  String.raw`rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,${NUMBER}\s*)?\)`,
  'i',
);
const HSL = new RegExp(
  String.raw`hsla?\(${NUMBER}\s*,${NUMBER}%\s*,${NUMBER}%\s*(?:,${NUMBER}\s*)?\)`,
  'i',
);

export function parseColor(text: string): Color | null {
  // Four, five or seven digits pass here but match nothing further down, and end as null.
  const digits = /^#([0-9a-f]{3,8})$/i.exec(text)?.[1];
  if (digits?.length === 3) return fromHex([...digits].map(digit => digit + digit));
  if (digits?.length === 6 || digits?.length === 8) return fromHex(digits.match(/../g)!);
  const [, r, g, b, a = '1'] = RGB.exec(text) ?? [];
  // Still strings here, so a red of "0" counts as found.
  if (r) return { r: Number(r), g: Number(g), b: Number(b), a: Number(a) };
  const [, hue, saturation, lightness, alpha = '1'] = HSL.exec(text) ?? [];
  if (!hue) return null;
  const color = fromHSL(Number(hue), Number(saturation) / 100, Number(lightness) / 100);
  return { ...color, a: Number(alpha) };
}

function fromHex(pairs: readonly string[]): Color {
  const [r = 0, g = 0, b = 0, a = 255] = pairs.map(pair => Number.parseInt(pair, 16));
  return { r, g, b, a: a / 255 };
}

/**
 * Takes the hue in degrees and the other two from 0 to 1. For 120, 1 and 0.5 the amplitude is 0.5
 * and the places are 4, 0 and 8, so the shares 1, -1 and 1 give 0, 255 and 0.
 */
function fromHSL(hue: number, saturation: number, lightness: number): Omit<Color, 'a'> {
  const amplitude = saturation * Math.min(lightness, 1 - lightness);
  const channel = (offset: number) => {
    const place = (offset + hue / 30) % 12;
    const share = Math.max(-1, Math.min(place - 3, 9 - place, 1));
    return Math.round(255 * (lightness - amplitude * share));
  };
  return { r: channel(0), g: channel(8), b: channel(4) };
}
