import { localized } from '../intl';
import type { HostWindow } from '../../../host/contract';
import type { DepartingMail } from '../platform/application-requests';
import type { Application } from './application';
import { ClientPages } from './client-pages';
import type { QuenbyWindow } from './quenby-window';
import { MAIN_WINDOW } from './window-kinds';

/** A page that stands still must not keep the program. */
const LONGEST_ANSWER_MS = 3000;
/** GNOME waits for 90 seconds when somebody logs out, and then takes the display away. */
const LONGEST_LOGOUT_MS = 80_000;

/**
 * What the person has just sent leaves before the program ends: they may only start it again after the
 * holidays. Asking is left to the main window, which alone knows of all mail.
 */
export class Quitting {
  private unanswered?: NodeJS.Timeout;
  private waitsForMail = false;
  private isLoggingOut = false;
  /** Windows with a form in which something was typed. */
  private readonly unsaved = new WeakSet<HostWindow>();
  private isAskingAboutForms = false;

  constructor(private readonly application: Application) {
    const pages = new ClientPages(application.host);
    pages.hear('application:departing-mail', (_window, mail) => this.answered(mail));
    pages.hear('application:unsaved-form', (window, isUnsaved) => {
      if (isUnsaved) this.unsaved.add(window);
      else this.unsaved.delete(window);
    });
    application.host.on('session-ends', () => this.logOut());
  }

  begin() {
    const { host, isRelaunching } = this.application;
    const unsaved = host.windows.filter(window => this.unsaved.has(window));
    if (unsaved.length === 0 || isRelaunching) this.goOn();
    else if (!this.isAskingAboutForms) void this.askAboutForms(unsaved);
  }

  /** Waits for mail as ever, but asks nothing: nobody sits there to answer. */
  private logOut() {
    const { host } = this.application;
    // The desktop's patience is at its end.
    if (this.isLoggingOut) return host.quit();
    this.isLoggingOut = true;
    setTimeout(() => host.quit(), LONGEST_LOGOUT_MS);
    this.goOn();
  }

  private async askAboutForms(windows: readonly HostWindow[]) {
    this.isAskingAboutForms = true;
    try {
      for (const window of windows) {
        window.focus();
        if (!(await this.mayDiscardFormIn(window))) return;
      }
    } finally {
      this.isAskingAboutForms = false;
    }
    this.goOn();
  }

  private async mayDiscardFormIn(window: HostWindow): Promise<boolean> {
    const { response } = await this.application.host.dialogs.messageBox(
      {
        type: 'question',
        message: localized('Discard your changes?'),
        buttons: [localized('Discard'), localized('Cancel')],
        defaultId: 1,
        cancelId: 1,
      },
      window,
    );
    return response === 0;
  }

  private goOn() {
    const { host, windowManager, isRelaunching } = this.application;
    const main = windowManager.get(MAIN_WINDOW);
    // Whoever quits once more does not want to wait.
    const isImpatient =
      this.waitsForMail && !this.isLoggingOut && windowManager.getVisibleWindowCount() === 0;
    if (isRelaunching || isImpatient || !main?.isLoaded()) {
      host.quit();
      return;
    }
    clearTimeout(this.unanswered);
    this.unanswered = setTimeout(() => host.quit(), LONGEST_ANSWER_MS);
    // What is being written in other windows would only come to the main window as they close.
    windowManager.sendToAllWindows('save-drafts', {});
    main.sendMessage('report-departing-mail', this.isLoggingOut);
  }

  private answered(mail: DepartingMail) {
    if (!this.unanswered) return;
    clearTimeout(this.unanswered);
    this.unanswered = undefined;
    const { host, windowManager } = this.application;
    this.waitsForMail = mail === 'leaving';
    if (mail === 'leaving') {
      if (this.isLoggingOut) windowManager.get(MAIN_WINDOW)?.sendMessage('send-held-mail');
      windowManager.quitAfterMail(() => this.mailStays());
    } else if (mail === 'none' || this.isLoggingOut) host.quit();
    else if (mail === 'unsaved') void this.askAboutDrafts();
    else void this.askAboutMail();
  }

  private askAboutDrafts() {
    return this.askWhetherToQuit(
      localized('Drafts cannot be saved: your disk is full.'),
      localized('Make some room first. If you quit now, what you have written last will be lost.'),
    );
  }

  /** Nobody has known before the first try. The person believes that the message is on its way. */
  private mailStays() {
    const { host, windowManager } = this.application;
    if (this.isLoggingOut) return host.quit();
    const main = windowManager.get(MAIN_WINDOW);
    main?.show();
    void this.askAboutMail(main);
  }

  private askAboutMail(over?: QuenbyWindow) {
    return this.askWhetherToQuit(
      localized('A message that you have sent is still here.'),
      localized(
        'Its mail server cannot be reached at the moment. If you quit, the message is sent when Quenby runs again.',
      ),
      over,
    );
  }

  private async askWhetherToQuit(
    message: string,
    detail: string,
    over = this.application.windowManager.focusedWindow(),
  ) {
    const { host } = this.application;
    const buttons = [localized('Cancel'), localized('Quit')];
    const { response } = await host.dialogs.messageBox(
      { type: 'warning', message, detail, buttons, cancelId: 0 },
      over?.hostWindow,
    );
    if (response === 1) host.quit();
  }
}
