import { withoutStackedMarks } from '../../app/src/utils/stacked-marks';

/**
 * A subject or name as windows can draw it in a row of a list. Strangers write them, and some hundred
 * kilobytes of emoji stop a window for as long as the row is in sight.
 */
export function drawableText(text: string, mostLetters: number): string {
  const drawable = withoutStackedMarks(text);
  if (drawable.length <= mostLetters) return drawable;
  // An emoji that is cut in two is no text any more.
  return `${drawable.slice(0, mostLetters).replace(/[\ud800-\udbff]$/, '')}…`;
}
