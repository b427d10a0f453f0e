/** A place on the screen. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Where a frameless window is taken to be resized. */
export type WindowEdge =
  'top' | 'bottom' | 'left' | 'right' | 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';
