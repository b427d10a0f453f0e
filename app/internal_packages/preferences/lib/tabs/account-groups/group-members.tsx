/*
 * Lets people search the accounts and tick those that belong to the group. The search narrows both
 * the rows and what the box for all of them acts on. Every tick goes through `change`, which sends
 * the complete new list of ids, and the boxes follow once the group comes back with it.
 */
import { RetinaImg, useStores } from 'quenby-component-kit';
import { AccountStore, Actions, localized, type Account, type AccountGroup } from 'quenby-exports';
import { useRef, useState } from 'react';

interface GroupMembersProps {
  readonly group: AccountGroup;
}

/** All accounts, of which the members are ticked. */
export function GroupMembers({ group: { id, accountIds } }: GroupMembersProps) {
  const accounts = useStores([AccountStore], () => AccountStore.accounts());
  const [search, setSearch] = useState('');
  const field = useRef<HTMLInputElement>(null);
  // The button disappears along with the text, so the focus moves to the field.
  const clearSearch = () => {
    setSearch('');
    field.current!.focus();
  };

  const found = accounts.filter(account => isFoundBy(search, account));
  const foundIds = found.map(account => account.id);
  // Members that the search hides are not counted, so the upper box speaks only of the rows in
  // view.
  const foundMembers = foundIds.filter(accountId => accountIds.includes(accountId));
  // Without the first check, a search that finds nothing would compare 0 with 0 and tick the box.
  const areAllMembers = found.length > 0 && foundMembers.length === found.length;
  // Touches only the given ids, so members hidden by the search stay. With members a and b and the
  // changed ids b and c, adding gives a, b, c and removing gives a.
  const change = (changedIds: readonly string[], areMembers: boolean) => {
    const others = accountIds.filter(accountId => !changedIds.includes(accountId));
    // Leaves out who is a member already, or the id would be in the list twice.
    const added = changedIds.filter(accountId => !accountIds.includes(accountId));
    Actions.updateAccountGroup({ id, accountIds: areMembers ? [...accountIds, ...added] : others });
  };
  return (
    <>
      <div className="members-toolbar">
        <div className="search">
          <RetinaImg name="searchloupe.png" mode={RetinaImg.Mode.ContentIsMask} />
          <input
            ref={field}
            type="text"
            aria-label={localized('Search accounts...')}
            placeholder={localized('Search accounts...')}
            value={search}
            onChange={event => setSearch(event.target.value)}
          />
          {search && (
            <button
              className="btn btn-icon"
              aria-label={localized('Clear Search')}
              onClick={clearSearch}
            >
              <RetinaImg name="searchclear.png" mode={RetinaImg.Mode.ContentIsMask} />
            </button>
          )}
        </div>
        <label>
          <input
            ref={box => {
              // HTML has no attribute for this state, so it is set on the element. The function is
              // new at each rendering, which makes React call it again every time. With 2 of 5
              // found accounts as members the box is neither ticked nor empty, and a click then
              // adds the other 3.
              if (box) box.indeterminate = foundMembers.length > 0 && !areAllMembers;
            }}
            type="checkbox"
            checked={areAllMembers}
            onChange={() => change(foundIds, !areAllMembers)}
          />
          {areAllMembers ? localized('Deselect All') : localized('Select All')}
        </label>
      </div>
      <div className="members">
        {found.map(account => {
          const isMember = accountIds.includes(account.id);
          return (
            <label key={account.id} className={isMember ? 'member is-member' : 'member'}>
              <input
                type="checkbox"
                checked={isMember}
                onChange={() => change([account.id], !isMember)}
              />
              <AccountName account={account} />
            </label>
          );
        })}
        {found.length === 0 && (
          <div className="no-members">{localized('No accounts match your search.')}</div>
        )}
      </div>
    </>
  );
}

/**
 * An account without a label shows its address in that place. The second line is left out when it
 * would repeat the first.
 */
function AccountName({ account: { label, emailAddress } }: { readonly account: Account }) {
  return (
    <span className="account-texts">
      <span className="account-label">{label || emailAddress}</span>
      {label && label !== emailAddress && <span className="account-address">{emailAddress}</span>}
    </span>
  );
}

/**
 * One matching text is enough, whatever its capitals: "work" finds the label "Work mail". A
 * missing text counts as empty, and a search of spaces alone finds every account.
 */
function isFoundBy(search: string, { label, emailAddress, name }: Account): boolean {
  const wanted = search.toLowerCase().trim();
  return [label, emailAddress, name].some(text => (text ?? '').toLowerCase().includes(wanted));
}
