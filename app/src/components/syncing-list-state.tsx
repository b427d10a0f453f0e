import { Actions } from '../flux/actions';
import { localized } from '../intl';
import { pressable } from './pressable';

/** Says that there will be more mail in a moment. */
export function SyncingListState({ empty = false }: { readonly empty?: boolean }) {
  return (
    <div className="syncing-list-state">
      {empty ? localized('Loading Messages') : localized('Looking for more messages')}…
      <br />
      <a {...pressable(() => Actions.expandSyncState())}>{localized('Show Progress')}</a>
    </div>
  );
}
SyncingListState.displayName = 'SyncingListState';
