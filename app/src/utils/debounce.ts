/** Runs the work once, the given time after the last call of a burst, with that call's arguments. */
export function debounced<Args extends unknown[]>(
  milliseconds: number,
  work: (...args: Args) => void,
): (...args: Args) => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  return (...args) => {
    clearTimeout(waiting);
    waiting = setTimeout(() => work(...args), milliseconds);
  };
}
