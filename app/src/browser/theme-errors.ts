import type { Application } from './application';
import { localized } from '../intl';

/** The person may go on with a broken theme, or return to the one that comes with the program. */
export function createThemeErrorBox({ host, config }: Application) {
  let hasReset = false;

  return async ({ message, detail }: { message: string; detail?: string }) => {
    if (hasReset) return;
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
}
