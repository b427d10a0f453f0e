import type { EventOccurrence } from 'quenby-exports';

/** Along which time runs in the box of an event. */
export type TimeAxis = 'vertical' | 'horizontal';

/** Where on its box an event was taken hold of. */
export interface HitZone {
  readonly mode: 'move' | 'resize-start' | 'resize-end';
  /** What the pointer looks like there. */
  readonly cursor: 'grab' | 'ns-resize' | 'ew-resize';
}

export interface DragConfig {
  /** How far the pointer has to travel, in pixels, before a press becomes a drag. */
  readonly dragThreshold: number;
  /** In seconds. */
  readonly snapInterval: number;
  /** How much of each end of a box changes its length, in pixels. */
  readonly edgeZoneSize: number;
  /** In seconds. */
  readonly minDuration: number;
  readonly direction: TimeAxis;
}

export const DEFAULT_DRAG_CONFIG: DragConfig = {
  dragThreshold: 16,
  snapInterval: 900,
  edgeZoneSize: 12,
  minDuration: 900,
  direction: 'vertical',
};

export const MONTH_VIEW_DRAG_CONFIG: DragConfig = {
  ...DEFAULT_DRAG_CONFIG,
  snapInterval: 86_400,
  minDuration: 86_400,
  direction: 'horizontal',
};

/** From the press on an event to the release. Times are in seconds since 1970. */
export interface DragState {
  readonly mode: HitZone['mode'];
  /** As it was when it was pressed. */
  readonly event: EventOccurrence;
  readonly originalStart: number;
  readonly originalEnd: number;
  /** From the end that moves to the pointer, in seconds, so that the event does not jump. */
  readonly clickOffset: number;
  /** Of the place that was pressed. */
  readonly initialMouseTime: number;
  /** In window coordinates. */
  readonly initialMouseX: number;
  readonly initialMouseY: number;
  /** What a release would make of the event now. */
  readonly previewStart: number;
  readonly previewEnd: number;
  /** False until the pointer has travelled far enough. */
  readonly isDragging: boolean;
}

/** Drawn in place of the event that is being dragged. */
export interface DragPreviewEvent extends EventOccurrence {
  readonly isDragPreview: true;
}

export const isDragPreview = (event: EventOccurrence): event is DragPreviewEvent =>
  'isDragPreview' in event;
