import { useStores } from 'quenby-component-kit';
import { AccountGroupStore, AccountStore, Actions, Platform, localized } from 'quenby-exports';
import { useEffect, useRef, useState, type FormEvent } from 'react';

/**
 * Opens the window in which an account is added, after asking for its group if there are any. The next
 * accounts that appear while the page is open join that group.
 */
export function useAddAccount(): () => void {
  const groupId = useRef('');
  useEffect(() => {
    let known = AccountStore.accountIds();
    return AccountStore.listen(() => {
      const ids = AccountStore.accountIds();
      const added = ids.filter(id => !known.includes(id));
      const hasMore = ids.length > known.length;
      known = ids;
      if (!groupId.current || !hasMore) return;
      const group = AccountGroupStore.groupForId(groupId.current);
      groupId.current = '';
      if (!group) return;
      Actions.updateAccountGroup({ id: group.id, accountIds: [...group.accountIds, ...added] });
    });
  }, []);

  const openSetup = (wantedGroupId = '') => {
    groupId.current = wantedGroupId;
    Platform.ipcBridge.send('command', 'application:add-account');
  };
  return () => {
    groupId.current = '';
    if (AccountGroupStore.groups().length === 0) openSetup();
    else Actions.openModal({ component: <GroupPicker onChoose={openSetup} />, width: 420 });
  };
}

interface GroupPickerProps {
  /** Called without an id for no group. */
  readonly onChoose: (groupId?: string) => void;
}

function GroupPicker({ onChoose }: GroupPickerProps) {
  const groups = useStores([AccountGroupStore], () => AccountGroupStore.groups());
  const [selectedId, setSelectedId] = useState(groups[0]?.id);
  const choose = (groupId?: string) => {
    Actions.closeModal();
    onChoose(groupId);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    choose(selectedId);
  };
  const title = localized('Add Account to Group');
  return (
    <form className="preferences-dialog" onSubmit={submit}>
      <h2>{title}</h2>
      <p>{localized('Select a group for the new account, or skip to add without a group.')}</p>
      <select
        autoFocus
        aria-label={title}
        value={selectedId}
        onChange={event => setSelectedId(event.target.value)}
      >
        {groups.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </select>
      <footer>
        <button className="btn btn-emphasis">{localized('Add to Group')}</button>
        <button type="button" className="btn" onClick={() => choose()}>
          {localized('Skip (No Group)')}
        </button>
        <button type="button" className="btn" onClick={() => Actions.closeModal()}>
          {localized('Cancel')}
        </button>
      </footer>
    </form>
  );
}
