import { EventEmitter } from 'node:events';
import type { DebuggingPipe } from './debugging-pipe';

type PageEvents = {
  event: [method: string, params: any];
  /** A document is there, also after each reload; its scripts have run. */
  loaded: [];
  /** Somebody wants the window closed: the desktop, or the page itself. It stays until `close`. */
  'close-asked': [];
  /** A stranger's page inside this one, which waits with its first script until all listeners return. */
  'inner-page': [page: ChromiumPage];
  /** Its process ended; Chromium names the way, for example "killed". */
  crash: [status: string];
  /** The page and its window are no more. */
  gone: [];
};

/** One page in Chromium, reached over the debugging pipe. */
export class ChromiumPage extends EventEmitter<PageEvents> {
  private scriptId: string | undefined;
  /** Set while somebody tries to lead the page away: then a refusal is not about closing. */
  private isNavigating = false;
  private destination: string | null = null;
  private beforeClosing: (() => Promise<unknown>) | null = null;

  constructor(
    private readonly pipe: DebuggingPipe,
    private readonly sessionId: string,
    readonly targetId: string,
  ) {
    super();
    this.on('event', (method, params) => this.receive(method, params));
  }

  send<Result = unknown>(method: string, params?: object): Promise<Result> {
    return this.pipe.send(method, params, this.sessionId);
  }

  /** For what may meet a page that has just gone, and doesn't matter then. */
  tell(method: string, params?: object) {
    this.send(method, params).catch(() => {});
  }

  /**
   * Lets a new page run, which waits for us until then. What was sent before takes effect first, but
   * is answered only afterwards.
   */
  resume() {
    this.tell('Page.enable');
    this.tell('Runtime.runIfWaitingForDebugger');
    if (this.destination) this.tell('Page.navigate', { url: this.destination });
  }

  /**
   * @param address where `resume` leads it
   * @param openNext Chromium ends with its last window, so this one stays until there is another
   */
  becomeFirstWindow(address: string, openNext: () => Promise<unknown>) {
    this.destination = address;
    this.beforeClosing = openNext;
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
    if (this.scriptId) {
      this.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier: this.scriptId });
    }
    const { identifier } = await this.send<{ identifier: string }>(
      'Page.addScriptToEvaluateOnNewDocument',
      // The first page of all is empty, and about to be led elsewhere.
      { source, runImmediately: !this.destination },
    );
    this.scriptId = identifier;
  }

  /** Loads the page again, also after its process has ended. A living one must have let go before. */
  reload() {
    this.tell('Page.reload');
  }

  async untilLoaded(): Promise<void> {
    await this.evaluate(
      `document.readyState === 'complete' || new Promise(done => addEventListener('load', () => done(true)))`,
    );
  }

  /** What shows until the page has painted anything. */
  setBackground(color: string) {
    const [r, g, b] = [1, 3, 5].map(at => parseInt(color.slice(at, at + 2), 16));
    this.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } });
  }

  async toggleDevTools(): Promise<void> {
    const targetId = await this.openedDevTools();
    if (targetId) await this.pipe.send('Target.closeTarget', { targetId });
    else await this.openDevTools();
  }

  /** On their console, unless they are open already. */
  async openDevTools(): Promise<void> {
    const { targetId } = this;
    if (await this.openedDevTools()) return;
    await this.pipe.send('Target.openDevTools', { targetId, panelId: 'console' });
  }

  private async openedDevTools(): Promise<string | undefined> {
    const { targetId } = this;
    const answer = await this.pipe.send<{ targetId?: string }>('Target.getDevToolsTarget', {
      targetId,
    });
    return answer.targetId;
  }

  /** Closes without asking the page. */
  async close(): Promise<void> {
    await this.beforeClosing?.().catch(() => {});
    await this.pipe.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {});
  }

  private receive(method: string, params: any) {
    // The frame of the page itself has the number of its target.
    const isAboutPage = params.frameId === this.targetId;
    if (method === 'Page.javascriptDialogOpening') this.answerDialog(params.type);
    else if (method === 'Page.javascriptDialogClosed') this.isNavigating = false;
    else if (method === 'Page.frameNavigated' && !params.frame.parentId) this.isNavigating = false;
    else if (method === 'Page.domContentEventFired') this.loaded();
    else if (method === 'Page.frameStartedNavigating' && isAboutPage) this.isNavigating = true;
    else if (method === 'Page.frameRequestedNavigation' && isAboutPage) {
      // Other kinds of navigation open a new window, and this page is not asked.
      if (params.disposition === 'currentTab') this.isNavigating = true;
    }
  }

  /** Our pages refuse to go until they are told; Chromium would ask the person about it. */
  private answerDialog(type: string) {
    this.tell('Page.handleJavaScriptDialog', { accept: false });
    if (type === 'beforeunload' && !this.isNavigating) this.emit('close-asked');
  }

  private loaded() {
    // A page that nobody has clicked yet would be closed without being asked.
    this.evaluate('0', { userGesture: true }).catch(() => {});
    this.emit('loaded');
  }
}
