import { EventEmitter } from 'node:events';
import type { DebuggingPipe } from './debugging-pipe';

type PageEvents = {
  event: [method: string, params: any];
  /** Its process ended; Chromium names the way, for example "killed". */
  crash: [status: string];
  /** The page and its window are no more. */
  gone: [];
};

/** One page in Chromium, reached over the debugging pipe. */
export class ChromiumPage extends EventEmitter<PageEvents> {
  private scriptId: string | undefined;

  constructor(
    private readonly pipe: DebuggingPipe,
    private readonly sessionId: string,
    readonly targetId: string,
  ) {
    super();
  }

  send<Result = unknown>(method: string, params?: object): Promise<Result> {
    return this.pipe.send(method, params, this.sessionId);
  }

  /** Lets a new page run, which waits for us until then. */
  resume() {
    this.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  }

  async evaluate<Result = unknown>(
    expression: string,
    options: { userGesture?: boolean } = {},
  ): Promise<Result> {
    const { result, exceptionDetails } = await this.send<any>('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      ...options,
    });
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails;
      throw new Error(`A page failed: ${exception?.description ?? text}`);
    }
    return result.value;
  }

  /** The script that runs before the page's own, from the next load on. Replaces the former one. */
  async inject(source: string): Promise<void> {
    const former = this.scriptId;
    const added = this.send<{ identifier: string }>('Page.addScriptToEvaluateOnNewDocument', {
      source,
      runImmediately: true,
    });
    if (former) {
      await this.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: former });
    }
    this.scriptId = (await added).identifier;
  }

  async untilLoaded(): Promise<void> {
    await this.evaluate(
      `document.readyState === 'complete' || new Promise(done => addEventListener('load', () => done(true)))`,
    );
  }

  /** Closes without asking the page. */
  async close(): Promise<void> {
    await this.pipe.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {});
  }
}
