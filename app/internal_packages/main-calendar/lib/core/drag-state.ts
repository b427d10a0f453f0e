import type { EventOccurrence } from 'quenby-exports';

/** Where on its box an event was taken hold of. */
export interface HitZone {
  readonly mode: 'move' | 'resize-start' | 'resize-end';
  readonly cursor: string;
}

/** A drag in progress. Times are in seconds since 1970. */
export interface DragState {
  readonly mode: HitZone['mode'];
  readonly event: EventOccurrence;
  readonly previewStart: number;
  readonly previewEnd: number;
}
