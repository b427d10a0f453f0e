/**
 * Runs the work at once, but not again before the interval has passed: calls that come meanwhile
 * are merged into one, with the arguments of the last, at its end.
 */
export function throttled<Args extends unknown[]>(
  milliseconds: number,
  work: (...args: Args) => void,
): (...args: Args) => void {
  let isResting = false;
  let waiting: Args | null = null;

  const run = (args: Args) => {
    isResting = true;
    setTimeout(() => {
      isResting = false;
      if (!waiting) return;
      const next = waiting;
      waiting = null;
      run(next);
    }, milliseconds);
    work(...args);
  };
  return (...args) => {
    if (isResting) waiting = args;
    else run(args);
  };
}
