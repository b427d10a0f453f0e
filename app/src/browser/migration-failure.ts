import type { HostDialogs } from '../../../host/contract';
import { localized } from '../intl';
import { DATABASE_OF_ANOTHER_VERSION } from '../utils/damaged-database';

/** With less room in bytes, not even a sound database opens. */
const LEAST_ROOM = 1_000_000;

/** Whether the person wants the local copy of their mail to be built anew. */
export async function wantsRebuild(
  dialogs: HostDialogs,
  error: unknown,
  roomOnDisk: number,
): Promise<boolean> {
  const text = String(error);
  // Nothing else helps, and it loses nothing.
  if (DATABASE_OF_ANOTHER_VERSION.test(text)) return true;
  const box = { type: 'warning', cancelId: 0 } as const;
  if (text.includes('ENOENT')) {
    await dialogs.messageBox({
      ...box,
      message: `${localized('Quenby could not find the drovan process.')} ${localized('If you are building from source, run "npm run build" to produce it.')}`,
      buttons: [localized('Quit')],
    });
    return false;
  }
  if (text.includes('spawn')) {
    await dialogs.messageBox({
      ...box,
      message: localized('Quenby could not spawn the drovan process. %@', text),
      buttons: [localized('Quit')],
    });
    return false;
  }
  // An update can need more than is left, and gives it back when it fails.
  if (roomOnDisk < LEAST_ROOM || text.includes('disk is full')) {
    await dialogs.messageBox({
      ...box,
      message: localized(
        'Quenby cannot open your mail because your disk is full. Make some room and start it again.',
      ),
      buttons: [localized('Quit')],
    });
    return false;
  }
  const { response } = await dialogs.messageBox({
    ...box,
    message: localized(
      'We encountered a problem with your local email database. %@\n\nCheck that no other copies of Quenby are running and click Rebuild to reset your local cache.',
      text,
    ),
    buttons: [localized('Quit'), localized('Rebuild')],
  });
  return response === 1;
}
