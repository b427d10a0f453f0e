/** A letter that runs from left to right. */
const LEFT_TO_RIGHT = /(?![\p{Script=Arabic}\p{Script=Hebrew}])\p{L}/u;

/**
 * A value to be put into a text that runs from right to left. Without the invisible signs around it,
 * the brackets, points and numbers next to an address would be drawn on its wrong side.
 */
export function withOwnDirection(value: string): string {
  return LEFT_TO_RIGHT.test(value) ? `\u2068${value}\u2069` : value;
}
