import { localized } from '../intl';
import type { Application } from './application';
import { MAIN_WINDOW } from './window-kinds';

interface ThemeError {
  readonly message: string;
  readonly detail?: string;
}

/** The person may go on with a broken theme, or return to the one that comes with the program. */
export function createThemeErrorBox({ host, config, windowManager }: Application) {
  let hasReset = false;
  /** One mistake breaks every sheet of every window. What is answered for one holds for the others. */
  const told = new Set<string>();
  let lastBox: Promise<void> = Promise.resolve();

  const ask = async ({ message, detail }: ThemeError) => {
    const main = windowManager.get(MAIN_WINDOW);
    // A box that comes before it would lie behind it.
    await new Promise<void>(resolve => (main ? main.waitForLoad(resolve) : resolve()));
    if (hasReset || host.isQuitting) return;
    const { response } = await host.dialogs.messageBox(
      {
        type: 'warning',
        message,
        detail,
        buttons: [localized('Reset Theme'), localized('Continue')],
        defaultId: 0,
        cancelId: 1,
      },
      main?.hostWindow,
    );
    if (response !== 0) return;
    hasReset = true;
    config.set('core.theme', '');
    // The automatic theme would lead back to it.
    config.set('core.appearance.lightThemeName', '');
    config.set('core.appearance.darkThemeName', '');
  };
  return (error: ThemeError) => {
    const mistake = error.detail ?? error.message;
    if (told.has(mistake)) return;
    told.add(mistake);
    lastBox = lastBox.then(() => ask(error));
  };
}
