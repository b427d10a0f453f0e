import { BindGlobalCommands, useStores } from 'quenby-component-kit';
import { AccountStore, Actions, localized } from 'quenby-exports';
import { accountInView } from './account-in-view';
import { ContactIcon } from './contact-icons';
import { Store } from './contacts-window-store';
import { showGPeopleReadonlyNotice } from './gpeople-readonly-notice';

const STORES = [Store, AccountStore];

function addContact() {
  const account = accountInView();
  if (!account || showGPeopleReadonlyNotice(account.id)) return;
  Actions.setFocus({ collection: 'contact', item: null });
  Store.setEditing('new');
}

/** Opens the form for a new contact. */
export function AddContactToolbar() {
  const { label, isEnabled } = useStores(STORES, () => {
    const account = accountInView();
    const isBook = Store.perspective().type !== 'found-in-mail';
    return {
      label: account?.label,
      isEnabled: account !== undefined && isBook && Store.editing() === false,
    };
  });
  const title =
    label === undefined
      ? localized('Select an account to add a contact.')
      : localized('New contact in %@', label);
  return (
    <BindGlobalCommands
      key={`${isEnabled}`}
      commands={isEnabled ? { 'core:add-item': addContact } : {}}
    >
      <button
        type="button"
        className="btn btn-toolbar add-contact"
        tabIndex={-1}
        disabled={!isEnabled}
        title={title}
        aria-label={title}
        onClick={addContact}
      >
        <ContactIcon name="NewPerson" />
      </button>
    </BindGlobalCommands>
  );
}
AddContactToolbar.displayName = 'AddContactToolbar';
