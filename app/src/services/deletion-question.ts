import { localized } from '../intl';
import { dialogBridge } from '../platform/dialog-bridge';

/**
 * Asks before something goes that nothing brings back. A key that is still being typed keeps it.
 *
 * @param detail says what would go
 */
export async function isDeletionWanted(detail: string): Promise<boolean> {
  const { response } = await dialogBridge.showMessageBox({
    type: 'warning',
    message: localized('Are you sure?'),
    detail,
    buttons: [localized('Delete'), localized('Cancel')],
    defaultId: 1,
    cancelId: 1,
  });
  return response === 0;
}
