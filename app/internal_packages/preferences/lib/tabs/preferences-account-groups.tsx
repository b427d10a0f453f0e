/*
 * Lets the person create, select and rename groups of accounts. The groups come from the store,
 * while this page holds which one is selected and which is being renamed. The list and the details
 * share that state: a rename asked for in the details takes place in the list, which reports back
 * when it is over.
 */
import { useStores } from 'quenby-component-kit';
import {
  AccountGroupStore,
  Actions,
  HAS_HOSTED_SERVICE,
  Platform,
  localized,
  settingsSyncActive,
} from 'quenby-exports';
import { useState } from 'react';
import { CreateGroupDialog } from './account-groups/create-group-dialog';
import { GroupDetails } from './account-groups/group-details';
import { GroupList } from './account-groups/group-list';

/** Accounts that the person has put together under a name. */
export function PreferencesAccountGroups() {
  const groups = useStores([AccountGroupStore], () => AccountGroupStore.groups());
  const [selectedId, setSelectedId] = useState<string>();
  const [renamedId, setRenamedId] = useState<string | null>(null);
  // Falls back to the first group when nothing is chosen yet or the chosen one is gone. Undefined
  // only if there are no groups.
  const selected = groups.find(({ id }) => id === selectedId) ?? groups[0];

  // Selects the new group by taking the last one in the store right after the action, so it relies
  // on the group being there by then and at the end.
  const create = (name: string) => {
    Actions.createAccountGroup({ name, accountIds: [] });
    setSelectedId(AccountGroupStore.groups().at(-1)?.id);
  };
  // The hint to sign in needs all three: a hosted service, the desktop program, and syncing that
  // is not active.
  const staysHere = HAS_HOSTED_SERVICE && !Platform.isBrowser() && !settingsSyncActive();
  return (
    <>
      {staysHere && (
        <p className="platform-note">
          {localized(
            'Sign in with Kestova to keep groups and settings in step with your other devices.',
          )}
        </p>
      )}
      <div className="container-account-groups">
        <GroupList
          groups={groups}
          selectedId={selected?.id}
          renamedId={renamedId}
          onAdd={() =>
            Actions.openModal({ component: <CreateGroupDialog onCreate={create} />, width: 420 })
          }
          onSelect={setSelectedId}
          onRenamed={() => setRenamedId(null)}
        />
        {selected ? (
          <GroupDetails
            key={selected.id}
            group={selected}
            onRename={() => setRenamedId(selected.id)}
          />
        ) : (
          <div className="no-group">
            <h2>{localized('No Group Selected')}</h2>
            <p>
              {localized(
                'Create a group using the "+ Add" button, then select it to assign accounts.',
              )}
            </p>
          </div>
        )}
      </div>
    </>
  );
}
PreferencesAccountGroups.displayName = 'PreferencesAccountGroups';
