import { localized } from './intl';
import { askApplication } from './platform/application-requests';
import { hostOfWindow, isBrowser, isWindows } from './platform/current-platform';
import { dialogBridge } from './platform/dialog-bridge';
import { noBrowserForm } from './platform/missing-operations';

type Callback = (error: Error | null) => void;

/** Makes this program the one that the system hands links to, such as those of "mailto". */
class DefaultClientHelperBase {
  /** Whether this copy can be the default at all. */
  available(): boolean {
    return !hostOfWindow()?.boot.environment.SNAP;
  }

  isRegisteredForURLScheme(scheme: string, callback: (answer: Error | boolean) => void): void {
    if (!callback) throw new Error('isRegisteredForURLScheme is async, provide a callback');
    ask(() => askApplication('default-client:is-registered', scheme)).then(callback, callback);
  }

  registerForURLScheme(scheme: string, callback: Callback = () => {}): void {
    const done = ask(() => askApplication('default-client:register', scheme));
    done.then(() => callback(null), callback);
  }

  resetURLScheme(scheme: string, callback: Callback = () => {}): void {
    const done = ask(() => askApplication('default-client:reset', scheme));
    done.then(() => callback(null), callback);
  }
}

/** There the person has the last word, in the settings of Windows. */
class DefaultClientHelperWindows extends DefaultClientHelperBase {
  override available(): boolean {
    return true;
  }

  override registerForURLScheme(scheme: string, callback: Callback = () => {}): void {
    void this.register(scheme).then(isOver => isOver && callback(null));
  }

  override resetURLScheme(): void {
    void this.openSettings();
  }

  /** False when it failed, which the person knows then. */
  private async register(scheme: string): Promise<boolean> {
    try {
      if (await askApplication('default-client:register', scheme)) return true;
    } catch (error) {
      await dialogBridge.showMessageBox({
        type: 'error',
        buttons: [localized('OK')],
        cancelId: 0,
        message: localized('An error has occurred'),
        detail: (error as Error).message,
      });
      return false;
    }
    const { response } = await dialogBridge.showMessageBox({
      type: 'info',
      buttons: [localized('Open Settings'), localized('Cancel')],
      defaultId: 0,
      cancelId: 1,
      message: localized('Visit Windows Settings to finish making Quenby your mail client'),
      detail: localized(
        "Click 'Open Settings' to open Windows Settings where you can set Quenby as your default email app.",
      ),
    });
    if (response === 0) void this.openSettings();
    return true;
  }

  private async openSettings(): Promise<void> {
    try {
      await askApplication('default-client:reset', 'mailto');
    } catch (error) {
      await AppEnv.showErrorDialog({
        title: localized('Failed to Open Settings'),
        message: localized(
          'Quenby was unable to open Windows Settings.\n\n%@',
          (error as Error).message,
        ),
      });
    }
  }
}

export const DefaultClientHelper = isWindows()
  ? DefaultClientHelperWindows
  : DefaultClientHelperBase;

async function ask<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  return isBrowser() ? noBrowserForm('DefaultClientHelper') : question();
}
