/** Time for a window that opens because another one has closed. */
const EMPTY_MS = 25_000;
/** For mail that cannot leave. What can still be taken back waits for up to a minute before it is sent. */
const HIDDEN_MS = 90_000;

interface UnseenProgramOptions {
  isSeen(): boolean;
  /** Whether the person can bring a window back, by an icon in the tray for example. */
  isInReach(): boolean;
  /** Has `mailHasLeft` called as soon as no mail waits any more that the person has sent. */
  askAboutMail(): void;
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

  /** The person has closed a window. One that runs on out of reach would only be in the way. */
  windowGone() {
    const { isSeen, isInReach } = this.options;
    if (!isSeen() && !isInReach()) this.endAfterMail();
  }

  /**
   * Unless somebody brings a window back meanwhile.
   *
   * @param giveUp when mail cannot leave
   */
  endAfterMail(giveUp = this.options.quit) {
    clearTimeout(this.hiddenTimer);
    this.hiddenTimer = setTimeout(giveUp, HIDDEN_MS);
    this.options.askAboutMail();
  }

  shown() {
    clearTimeout(this.hiddenTimer);
    this.hiddenTimer = undefined;
  }

  /** Photos take minutes over a slow line, and nobody would know that they had not arrived. */
  mailIsLeaving() {
    this.hiddenTimer?.refresh();
  }

  mailHasLeft() {
    if (!this.hiddenTimer) return; // somebody has come back meanwhile
    this.shown();
    this.options.quit();
  }
}
