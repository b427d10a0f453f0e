import { localized } from '../intl';
import type { DepartingMail } from '../platform/application-requests';
import type { Application } from './application';
import { ClientPages } from './client-pages';
import { MAIN_WINDOW } from './window-kinds';

/** A page that stands still must not keep the program. */
const LONGEST_ANSWER_MS = 3000;

/**
 * What the person has just sent leaves before the program ends: they may only start it again after the
 * holidays. Asking is left to the main window, which alone knows of all mail.
 */
export class Quitting {
  private unanswered?: NodeJS.Timeout;
  private waitsForMail = false;

  constructor(private readonly application: Application) {
    new ClientPages(application.host).hear('application:departing-mail', (_window, mail) =>
      this.answered(mail),
    );
  }

  begin() {
    const { host, windowManager, isRelaunching } = this.application;
    const main = windowManager.get(MAIN_WINDOW);
    // Whoever quits once more does not want to wait.
    const isImpatient = this.waitsForMail && windowManager.getVisibleWindowCount() === 0;
    if (isRelaunching || isImpatient || !main?.isLoaded()) {
      host.quit();
      return;
    }
    clearTimeout(this.unanswered);
    this.unanswered = setTimeout(() => host.quit(), LONGEST_ANSWER_MS);
    main.sendMessage('report-departing-mail');
  }

  private answered(mail: DepartingMail) {
    if (!this.unanswered) return;
    clearTimeout(this.unanswered);
    this.unanswered = undefined;
    const { host, windowManager } = this.application;
    this.waitsForMail = mail === 'leaving';
    if (mail === 'none') host.quit();
    else if (mail === 'leaving') windowManager.quitAfterMail();
    else void this.askAboutMail();
  }

  private async askAboutMail() {
    const { host, windowManager } = this.application;
    const { response } = await host.dialogs.messageBox(
      {
        type: 'warning',
        message: localized('A message that you have sent is still here.'),
        detail: localized(
          'Its mail server cannot be reached at the moment. If you quit, the message is sent when Quenby runs again.',
        ),
        buttons: [localized('Cancel'), localized('Quit')],
        cancelId: 0,
      },
      windowManager.focusedWindow()?.hostWindow,
    );
    if (response === 1) host.quit();
  }
}
