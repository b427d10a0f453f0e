/*
 * Renders the preferences for folder roles: a field for the default container folder, then for
 * each account one row per role with a CategorySelection. The categories come from CategoryStore
 * in one list and are divided by account here. A choice is not stored in this component: it queues
 * a ChangeRoleMappingTask with the role, the account and the path as the server spells it.
 */
import {
  AccountStore,
  Actions,
  Category,
  CategoryStore,
  ChangeRoleMappingTask,
  Folder,
  localized,
  type Account,
  withColon,
} from 'quenby-exports';
import { useStores } from 'quenby-component-kit';
import { useState } from 'react';
import { CategorySelection } from './category-selection';

/**
 * The order here is the order of the rows. The constant assertion lets SelectableRole be derived
 * from the list, so a new role is added in one place.
 */
const SELECTABLE_ROLES = ['inbox', 'sent', 'drafts', 'spam', 'archive', 'trash'] as const;
type SelectableRole = (typeof SELECTABLE_ROLES)[number];

/** Which folder of each account holds the sent mail, the trash and so on. */
export function PreferencesCategoryMapper() {
  const categories = useStores([CategoryStore], () => CategoryStore.categories());
  return (
    <div className="category-mapper">
      <ContainerFolder />
      {AccountStore.accounts().map(account => (
        <FoldersOfAccount
          key={account.id}
          account={account}
          categories={categories.filter(({ accountId }) => accountId === account.id)}
        />
      ))}
    </div>
  );
}
PreferencesCategoryMapper.displayName = 'PreferencesCategoryMapper';

/** Saved when the focus leaves it. Until then, news of the folders leave the text alone. */
function ContainerFolder() {
  // The function form reads the store at mounting only; afterwards the state owns the text.
  const [path, setPath] = useState(() => AccountStore.containerFolderDefaultGetter());
  const title = localized('Default Container Folder (folder/subfolder)');
  return (
    <section className="settings-section">
      <h6>{title}</h6>
      <div className="settings">
        <input
          type="text"
          dir="auto"
          aria-label={title}
          value={path}
          onChange={event => setPath(event.target.value)}
          onBlur={() => Actions.updateContainerFolderDefault(path)}
        />
      </div>
    </section>
  );
}

interface FoldersOfAccountProps {
  readonly account: Account;
  readonly categories: readonly Category[];
}

function FoldersOfAccount({ account, categories }: FoldersOfAccountProps) {
  // If two categories have the same role, the later one wins. Roles that are not selectable get
  // into the map too, but are not looked up.
  const holders = new Map(categories.map(category => [category.role, category]));
  // Rows appear once at least one selectable role is held. An account with nothing but a "Notes"
  // folder without a role shows its label and no rows.
  const roles = SELECTABLE_ROLES.some(role => holders.has(role)) ? rolesOf(account) : [];
  const folders = categories.filter(category => category instanceof Folder);
  return (
    <section className="settings-section">
      <h6 dir="auto">{account.label}</h6>
      <div className="settings">
        {roles.map(role => {
          // Even where there are labels, trash and spam have to be folders. With an inbox label
          // and a Trash folder, the inbox row offers both and the spam row only Trash.
          const allowLabels = account.usesLabels() && role !== 'trash' && role !== 'spam';
          const all = allowLabels ? categories : folders;
          return (
            <div
              key={role}
              className="role"
              role="group"
              aria-label={Category.LocalizedStringForRole[role]}
            >
              <span>{withColon(Category.LocalizedStringForRole[role])}</span>
              <CategorySelection
                // A folder has one role, and new mail needs the inbox.
                all={role === 'inbox' ? all : all.filter(folder => folder.role !== 'inbox')}
                current={holders.get(role)}
                allowLabels={allowLabels}
                onSelect={({ path }) =>
                  Actions.queueTask(
                    new ChangeRoleMappingTask({ role, path, accountId: account.id }),
                  )
                }
              />
            </div>
          );
        })}
      </div>
    </section>
  );
}

/**
 * Gives six roles for a plain IMAP account and five for Gmail, in the order of SELECTABLE_ROLES.
 */
function rolesOf({ provider }: Account): readonly SelectableRole[] {
  // What is archived there only loses its labels.
  return SELECTABLE_ROLES.filter(role => role !== 'archive' || provider !== 'gmail');
}
