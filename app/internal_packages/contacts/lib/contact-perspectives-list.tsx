import {
  OutlineView,
  OutlineViewItem,
  ScrollRegion,
  useStores,
  type OutlineItem,
} from 'quenby-component-kit';
import {
  AccountStore,
  Actions,
  DestroyContactGroupTask,
  SyncbackContactGroupTask,
  Utils,
  localized,
  type Account,
  type ContactBook,
  type ContactGroup,
} from 'quenby-exports';
import { Store, type ContactsPerspective } from './contacts-window-store';
import { useAccountsWithoutSuggestions } from './found-in-mail-setting';
import { showGPeopleReadonlyNotice } from './gpeople-readonly-notice';
import { acceptsContacts, dropContacts } from './group-drops';

const STORES = [Store, AccountStore];

/** Chooses what the list shows. */
export function ContactPerspectivesList() {
  const { accounts, books, groups, perspective } = useStores(STORES, () => ({
    accounts: AccountStore.accounts(),
    books: Store.books(),
    groups: Store.groups(),
    perspective: Store.perspective(),
  }));
  const silenced = useAccountsWithoutSuggestions();
  const everybody: OutlineItem = {
    id: 'unified',
    name: localized('All Contacts'),
    iconName: 'people.png',
    children: [],
    selected: perspective.type === 'unified',
    onSelect: () => Store.setPerspective({ type: 'unified' }),
  };
  return (
    <ScrollRegion className="contact-perspectives">
      <nav aria-label={localized('Contacts')}>
        <div className="outline-view" role="tree" aria-label={localized('All Contacts')}>
          <OutlineViewItem item={everybody} isFirst />
        </div>
        {accounts.map(account => (
          <OutlineViewForAccount
            key={account.id}
            account={account}
            books={books.filter(({ accountId }) => accountId === account.id)}
            groups={groups.filter(({ accountId }) => accountId === account.id)}
            perspective={
              'accountId' in perspective && perspective.accountId === account.id
                ? perspective
                : null
            }
            findInMailDisabled={silenced.includes(account.id)}
          />
        ))}
      </nav>
    </ScrollRegion>
  );
}
ContactPerspectivesList.displayName = 'ContactPerspectivesList';
ContactPerspectivesList.containerStyles = { minWidth: 165, maxWidth: 250 };

interface OutlineViewForAccountProps {
  readonly account: Account;
  readonly books: readonly ContactBook[];
  readonly groups: readonly ContactGroup[];
  /** When it is one of the account's. */
  readonly perspective: ContactsPerspective | null;
  readonly findInMailDisabled: boolean;
}

function OutlineViewForAccount(props: OutlineViewForAccountProps) {
  const { account, books, groups, perspective, findInMailDisabled } = props;
  const { id: accountId, label } = account;
  const entry = (target: ContactsPerspective, name: string, iconName: string): OutlineItem => ({
    id: 'groupId' in target ? target.groupId : target.type,
    name,
    iconName,
    children: [],
    selected: Utils.isEqual(perspective, target),
    onSelect: () => Store.setPerspective(target),
  });
  const all = localized('All Contacts');
  const found = localized('Found in Mail');
  const inMail: ContactsPerspective = {
    type: 'found-in-mail',
    accountId,
    label: `${found} (${label})`,
  };
  const ofBooks = [
    entry({ type: 'all', accountId, label: all }, all, 'person.png'),
    ...groups.map(group => ({
      ...entry(
        { type: 'group', accountId, groupId: group.id, label: group.name },
        ...([group.name, 'label.png'] as const),
      ),
      ...gesturesOn(group),
    })),
  ];
  const hasBooks = books.length > 0;
  return (
    <OutlineView
      title={label}
      items={[
        ...(hasBooks ? ofBooks : []),
        {
          ...entry(inMail, found, 'inbox.png'),
          className: findInMailDisabled ? 'is-silenced' : '',
        },
      ]}
      onItemCreated={hasBooks ? name => createGroup(accountId, name) : undefined}
    />
  );
}

const gesturesOn = (group: ContactGroup): Partial<OutlineItem> => ({
  onEdited: (_item, name) => renameGroup(group, name),
  onDelete: () => deleteGroup(group),
  shouldAcceptDrop: (_item, event) => acceptsContacts(group, event),
  onDrop: (_item, event) => dropContacts(group, event),
});

function createGroup(accountId: string, text: string) {
  const name = text.trim();
  if (!name || showGPeopleReadonlyNotice(accountId)) return;
  Actions.queueTask(SyncbackContactGroupTask.forCreating(accountId, name));
}

function renameGroup(group: ContactGroup, text: string) {
  const name = text.trim();
  if (!name || name === group.name || showGPeopleReadonlyNotice(group.accountId)) return;
  Actions.queueTask(SyncbackContactGroupTask.forRenaming(group, name));
}

function deleteGroup(group: ContactGroup) {
  if (showGPeopleReadonlyNotice(group.accountId)) return;
  Actions.queueTask(DestroyContactGroupTask.forRemoving(group));
}
