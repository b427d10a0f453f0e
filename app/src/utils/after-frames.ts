const LONGEST_WAIT_MS = 3000;

/** Or after a while: a window out of sight may get no frames, and has work to do. */
export function afterFrames(count: number, act: () => void) {
  let isDone = false;
  const finish = () => {
    clearTimeout(timer);
    if (!isDone) act();
    isDone = true;
  };
  const timer = setTimeout(finish, LONGEST_WAIT_MS);
  const wait = (left: number) =>
    left === 0 ? finish() : requestAnimationFrame(() => wait(left - 1));
  wait(count);
}
