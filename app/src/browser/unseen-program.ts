/** Time for a window that opens because another one has closed. */
const EMPTY_MS = 25_000;
/** Mail that can still be taken back waits for up to a minute before it is sent. */
const HIDDEN_MS = 90_000;

interface UnseenProgramOptions {
  isSeen(): boolean;
  /** Whether the window that keeps the accounts in step is there, in sight or not. */
  hasMainWindow(): boolean;
  quit(): void;
}

/** Ends the program when nobody sees it any more. */
export class UnseenProgram {
  private emptyTimer?: NodeJS.Timeout;
  private hiddenTimer?: NodeJS.Timeout;

  constructor(private readonly options: UnseenProgramOptions) {}

  /** Without any window that does something, there is nothing to wait for. */
  checkLater() {
    clearTimeout(this.emptyTimer);
    this.emptyTimer = setTimeout(() => {
      const { isSeen, hasMainWindow, quit } = this.options;
      if (!isSeen() && !hasMainWindow()) quit();
    }, EMPTY_MS);
  }

  /**
   * The person has closed a window. Until there is a tray icon that brings the program back, one
   * that runs on unseen would only be in the way.
   */
  windowGone() {
    if (this.options.isSeen()) return;
    clearTimeout(this.hiddenTimer);
    this.hiddenTimer = setTimeout(() => this.options.quit(), HIDDEN_MS);
  }

  shown() {
    clearTimeout(this.hiddenTimer);
  }
}
