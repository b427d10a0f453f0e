/*
 * Paints the grid lines on a canvas at the heights that tickGenerator yields. It paints in a
 * layout effect, before the browser shows the frame, and again whenever one of the two heights
 * changes.
 */
import { memo, useLayoutEffect, useRef } from 'react';
import { tickGenerator } from './week-view-helpers';

interface EventGridBackgroundProps {
  /** Both in pixels. */
  readonly height: number;
  readonly intervalHeight: number;
}

/** The lines of the hours and half-hours. */
export const EventGridBackground = memo(function EventGridBackground(
  props: EventGridBackgroundProps,
) {
  const { height, intervalHeight } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  // drawLines doesn't take the height, but setting it on a canvas wipes the picture, so a new
  // height needs a new drawing.
  useLayoutEffect(() => drawLines(canvas.current!, intervalHeight), [height, intervalHeight]);
  return <canvas className="event-grid-bg" height={height} style={{ height }} ref={canvas} />;
});

function drawLines(canvas: HTMLCanvasElement, intervalHeight: number): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const theme = getComputedStyle(canvas.parentElement!);
  // An unset property reads as an empty text, and then the fallback colour is used.
  const colorOf = (name: string, otherwise: string) =>
    theme.getPropertyValue(name).trim() || otherwise;
  // Needed when only the interval has changed: the canvas then still holds the old lines.
  context.clearRect(0, 0, canvas.width, canvas.height);
  const draw = (kind: 'major' | 'minor', color: string) => {
    context.strokeStyle = color;
    context.beginPath();
    // A y of 30.4 gives 29.5, and a line one pixel wide then fills exactly the row from 29 to 30.
    for (const { y } of tickGenerator(kind, intervalHeight)) {
      // Between two pixels a line would cover both, faintly.
      const middle = Math.round(y) - 0.5;
      context.moveTo(0, middle);
      context.lineTo(canvas.width, middle);
    }
    context.stroke();
  };
  // The minor lines come first, so that a major line covers a minor one at the same height.
  draw('minor', colorOf('--grid-line-minor', '#f1f1f1'));
  draw('major', colorOf('--grid-line-major', '#e0e0e0'));
}
