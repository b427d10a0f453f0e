import type { PrepareUnload } from '../platform/host-page';

/**
 * Lets stores finish their work before the page goes. Each is asked whether it has anything left; a
 * store that has begun to work says so, and is asked again when everybody is done.
 */
export class UnloadProtocol {
  private unloadCallbacks: readonly PrepareUnload[] = [];
  private readyCallbacks: readonly (() => void)[] = [];

  /** @param retry the page may go now, unless there is new work */
  constructor(private readonly retry: () => void) {}

  addUnloadCallback(callback: PrepareUnload): void {
    this.unloadCallbacks = [...this.unloadCallbacks, callback];
  }

  addReadyToUnloadCallback(callback: () => void): void {
    this.readyCallbacks = [...this.readyCallbacks, callback];
  }

  removeUnloadCallback(callback: PrepareUnload): void {
    this.unloadCallbacks = this.unloadCallbacks.filter(other => other !== callback);
  }

  /** Whether nobody has anything left to do. */
  runUnloadCallbacks(): boolean {
    const working = new Set<object>();
    let isAsking = true;
    for (const callback of this.unloadCallbacks) {
      const work = { isDone: false };
      const done = () => {
        work.isDone = true;
        if (working.delete(work) && working.size === 0 && !isAsking) this.runUnloadFinished();
      };
      if (!isFinished(callback, done) && !work.isDone) working.add(work);
    }
    isAsking = false;
    if (working.size > 0) return false;
    this.runReadyCallbacks();
    return true;
  }

  runUnloadFinished(): void {
    this.runReadyCallbacks();
    setTimeout(this.retry, 0);
  }

  private runReadyCallbacks() {
    for (const callback of this.readyCallbacks) reportingFailure(callback);
  }
}

function isFinished(callback: PrepareUnload, done: () => void): boolean {
  let answer: unknown = true;
  reportingFailure(() => {
    answer = callback(done);
  });
  if (typeof answer !== 'boolean') {
    console.warn(
      `You registered an "onBeforeUnload" callback that does not return either exactly true or false. It returned ${answer}`,
    );
  }
  return answer !== false;
}

/** One store's fault must not cost another one its work. */
function reportingFailure(act: () => void) {
  try {
    act();
  } catch (error) {
    AppEnv.reportError(error);
  }
}
