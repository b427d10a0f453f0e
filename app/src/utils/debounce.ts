/**
 * Runs the work once, the given time after the last call of a burst, with that call's arguments.
 *
 * @param latest how long the first call of a burst waits at most, however long that goes on
 */
export function debounced<Args extends unknown[]>(
  milliseconds: number,
  work: (...args: Args) => void,
  latest = Infinity,
): (...args: Args) => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let deadline = 0;
  return (...args) => {
    const now = Date.now();
    if (waiting === undefined) deadline = now + latest;
    clearTimeout(waiting);
    const run = () => {
      waiting = undefined;
      work(...args);
    };
    waiting = setTimeout(run, Math.min(milliseconds, deadline - now));
  };
}
