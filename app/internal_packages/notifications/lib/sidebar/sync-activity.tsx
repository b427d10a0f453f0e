/*
 * Lists the accounts with their folders and says what each folder is busy with. It only draws the
 * state that it is given; the account store is asked for the address alone. Empty levels have
 * their own texts: no accounts yet, or an account whose folders are not known yet.
 */
import {
  AccountStore,
  imapUtf7,
  localized,
  type FolderSyncProgressStore,
  withDots,
} from 'quenby-exports';

type SyncState = ReturnType<typeof FolderSyncProgressStore.getSyncState>;
type FolderProgress = SyncState[string][string];

interface SyncActivityProps {
  /** By account id and folder path. */
  readonly syncState: SyncState;
}

/** How far each folder of each account has been read. */
export function SyncActivity({ syncState }: SyncActivityProps) {
  const accountIds = Object.keys(syncState);
  if (accountIds.length === 0) {
    return (
      <div>
        <br />
        {localized('Looking for accounts...')}
      </div>
    );
  }
  return accountIds.map(id => {
    const account = AccountStore.accountForId(id);
    // The sync state can still hold an account that the store no longer knows; it is left out.
    if (!account) return null;
    const folders = Object.entries(syncState[id]!);
    return (
      <div key={id} className="account">
        <h2>{account.emailAddress}</h2>
        {folders.length === 0 && localized('Gathering folders...')}
        {folders.map(([path, progress]) => (
          <div key={path} className={progress.busy ? 'folder busy' : 'folder'}>
            {imapUtf7.decode(path)} <span className="progress">{progressLabel(progress)}</span>
          </div>
        ))}
      </div>
    );
  });
}
SyncActivity.displayName = 'ExpandedSyncActivity';

/**
 * Scanning is looked at before the bodies, so a folder with both unfinished shows the scan. At
 * scanProgress 1 and bodyProgress 0.5 it reads "Caching mail (50%)"; when both are complete but
 * the folder is still busy, there is no number.
 */
function progressLabel({ busy, scanProgress, bodyProgress }: FolderProgress): string {
  if (!busy) return '';
  if (scanProgress < 1) return `${localized('Scanning')} (${percent(scanProgress)})`;
  if (bodyProgress < 1) return `${localized('Caching mail')} (${percent(bodyProgress)})`;
  return withDots(localized('Scanning'));
}

function percent(share: number): string {
  return `${Math.round(share * 100)}%`;
}
