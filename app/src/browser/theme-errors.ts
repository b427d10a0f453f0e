import type { Application } from './application';
import { localized } from '../intl';

interface ThemeError {
  readonly message: string;
  readonly detail?: string;
}

/** The person may go on with a broken theme, or return to the one that comes with the program. */
export function createThemeErrorBox({ host, config }: Application) {
  let hasReset = false;
  let lastBox: Promise<void> = Promise.resolve();

  const ask = async ({ message, detail }: ThemeError) => {
    if (hasReset || host.isQuitting) return;
    const { response } = await host.dialogs.messageBox({
      type: 'warning',
      message,
      detail,
      buttons: [localized('Reset Theme'), localized('Continue')],
      defaultId: 0,
      cancelId: 1,
    });
    if (response !== 0) return;
    hasReset = true;
    config.set('core.theme', '');
  };
  // All windows report the same theme. What is answered for one holds for the others.
  return (error: ThemeError) => (lastBox = lastBox.then(() => ask(error)));
}
