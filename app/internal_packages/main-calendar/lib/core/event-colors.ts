import { calcEventColors, type EventOccurrence } from 'quenby-exports';
import type { CSSProperties } from 'react';

/** The colours of an event's calendar, for the style sheets. */
export function colorsOf({ calendarId }: EventOccurrence): CSSProperties {
  const { band, text, background } = calcEventColors(calendarId);
  return {
    '--event-band': band,
    '--event-text': text,
    '--event-background': background,
  } as CSSProperties;
}
