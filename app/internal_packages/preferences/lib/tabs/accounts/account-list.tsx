import { EditableList, RetinaImg } from 'quenby-component-kit';
import { Platform, localized, type Account } from 'quenby-exports';

interface PreferencesAccountListProps {
  readonly accounts: readonly Account[];
  readonly selected?: Account;
  readonly onAddAccount: () => void;
  readonly onSelectAccount: (account: Account) => void;
  readonly onReorderAccount: (account: Account, start: number, end: number) => void;
  readonly onRemoveAccount: (account: Account) => void;
}

export function PreferencesAccountList(props: PreferencesAccountListProps) {
  const { accounts, selected } = props;
  // In a browser the hosted service says which mailboxes there are.
  const isDesktop = !Platform.isBrowser();
  return (
    <EditableList<Account>
      className="account-list"
      items={accounts}
      selected={selected}
      itemContent={account => <AccountRow account={account} />}
      showCreateButton={isDesktop}
      showDeleteButton={isDesktop}
      onCreateItem={props.onAddAccount}
      onSelectItem={props.onSelectAccount}
      onReorderItem={isDesktop ? props.onReorderAccount : undefined}
      onDeleteItem={props.onRemoveAccount}
    />
  );
}
PreferencesAccountList.displayName = 'PreferencesAccountList';

function AccountRow({ account }: { readonly account: Account }) {
  const { label, color, emailAddress } = account;
  const hasError = account.hasSyncStateError();
  const name = account.name || localized('No name provided');
  return (
    <div className={hasError ? 'account has-error' : 'account'}>
      <div className="account-tile">
        <RetinaImg
          name={hasError ? 'account-warning.png' : 'account-mail.png'}
          mode={RetinaImg.Mode.ContentIsMask}
        />
      </div>
      <div className="account-texts">
        <div className="account-label">
          <span dir="auto">{label}</span>
          {color && <span className="account-color" style={{ backgroundColor: color }} />}
        </div>
        <div className="account-address" dir="auto">
          {`${name} <${emailAddress}> (${account.displayProvider()})`}
        </div>
      </div>
    </div>
  );
}
