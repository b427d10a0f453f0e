const TIME_TO_ANSWER = 10_000;
const PAUSE = 5000;

export interface ResponseWatch {
  /** Whether the page answers a small question in time. */
  ask(withinMs: number): Promise<boolean>;
  changed(isResponding: boolean): void;
  readonly timeToAnswer: number | undefined;
}

/** Asks a page again and again whether it still answers. Returns the function that ends it. */
export function watchResponses({ ask, changed, timeToAnswer = TIME_TO_ANSWER }: ResponseWatch) {
  let isWatching = true;
  let wasResponding = true;
  void (async () => {
    while (isWatching) {
      // The second question is for the moment after the computer has slept: time has run out then
      // without the page having had any.
      const isResponding = (await ask(timeToAnswer)) || (await ask(timeToAnswer / 2));
      if (!isWatching) return;
      if (isResponding !== wasResponding) changed(isResponding);
      wasResponding = isResponding;
      await new Promise(done => setTimeout(done, Math.min(PAUSE, timeToAnswer)).unref());
    }
  })();
  return () => {
    isWatching = false;
  };
}
