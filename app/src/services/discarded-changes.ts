import { localized } from '../intl';
import { dialogBridge } from '../platform/dialog-bridge';

/** Asks before what somebody has typed into a form goes with it. */
export async function mayDiscardChanges(): Promise<boolean> {
  const { response } = await dialogBridge.showMessageBox({
    type: 'question',
    message: localized('Discard your changes?'),
    buttons: [localized('Discard'), localized('Cancel')],
    defaultId: 1,
    cancelId: 1,
  });
  return response === 0;
}
