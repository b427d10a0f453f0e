import {
  AccountStore,
  Actions,
  ComponentRegistry,
  GOOGLE_CONTACTS_SITE,
  Platform,
  WorkspaceStore,
  localized,
} from 'quenby-exports';
import { AddContactToolbar } from './add-contact-toolbar';
import { ContactDetail } from './contact-detail';
import { ContactDetailToolbar } from './contact-detail-toolbar';
import { ContactList } from './contact-list';
import { ContactListSearch } from './contact-list-search';
import { ContactPerspectivesList } from './contact-perspectives-list';
import { Store } from './contacts-window-store';
import { FoundInMailEnabledBar } from './found-in-mail-enabled-bar';
import {
  exportContactsToFile,
  importContactsFromFile,
  mayLeaveImports,
  tell,
} from './vcf-import-export';

const COLUMNS = ['ContactsSidebar', 'ContactsList', 'ContactsDetail'];
let commands: { dispose(): void } | null = null;

const components = () => {
  const { ContactsSidebar, ContactsList, ContactsDetail } = WorkspaceStore.Location;
  return [
    [ContactPerspectivesList, { location: ContactsSidebar! }],
    [FoundInMailEnabledBar, { location: ContactsList! }],
    [ContactList, { location: ContactsList! }],
    [ContactListSearch, { location: ContactsList!.Toolbar }],
    [ContactDetail, { location: ContactsDetail! }],
    [ContactDetailToolbar, { location: ContactsDetail!.Toolbar }],
    [AddContactToolbar, { location: ContactsSidebar!.Toolbar }],
  ] as const;
};

export function activate(): void {
  const name = Platform.isBrowser() ? localized('Contacts') : undefined;
  WorkspaceStore.defineSheet('Contacts', { root: true, name }, { split: COLUMNS });
  if (!Platform.isBrowser()) {
    adjustMenu();
    Actions.selectRootSheet(WorkspaceStore.Sheet.Contacts!);
  }
  commands = AppEnv.commands.add(document.body, {
    'contacts:import-vcf': importContacts,
    'contacts:export-vcf-all': exportAll,
  });
  for (const [component, place] of components()) ComponentRegistry.register(component, place);
  AppEnv.onBeforeUnload(mayLeaveImports);
}

export function deactivate(): void {
  for (const [component] of components()) ComponentRegistry.unregister(component);
  AppEnv.removeUnloadCallback(mayLeaveImports);
  commands?.dispose();
  commands = null;
}

function exportAll() {
  const contacts = Store.filteredContacts();
  void exportContactsToFile(contacts, Store.groupsWithin(contacts));
}

function importContacts() {
  const perspective = Store.perspective();
  const accountId =
    'accountId' in perspective
      ? perspective.accountId
      : AccountStore.accounts().find(({ provider }) => provider !== 'gmail')?.id;
  if (accountId) {
    void importContactsFromFile(accountId);
    return;
  }
  tell(
    localized('No Compatible Account'),
    localized(
      'VCard import requires at least one CardDAV account. Google accounts must be managed on %@.',
      GOOGLE_CONTACTS_SITE,
    ),
  );
}

/** The address book's own menu takes the place of those for mail. */
function adjustMenu() {
  const { menu } = AppEnv;
  const template = menu.template.filter(({ id }) => id !== 'Thread' && id !== 'View');
  const separator = { type: 'separator' } as const;
  const contactMenu = {
    id: 'Contact',
    label: localized('Contact'),
    submenu: [
      { label: localized('New Contact'), command: 'core:add-item' },
      separator,
      { label: localized('Import vCards...'), command: 'contacts:import-vcf' },
      { label: localized('Export All vCards...'), command: 'contacts:export-vcf-all' },
      { label: localized('Export Selected...'), command: 'contacts:export-vcf-selected' },
      separator,
      { label: localized('Edit Contact'), command: 'core:edit-item' },
      { label: localized('Delete Contact'), command: 'core:delete-item' },
      separator,
      { label: localized('Remove from Group'), command: 'core:remove-from-view' },
    ].map(item => ({ ...item })),
  };
  const edit = template.findIndex(({ id }) => id === 'Edit');
  menu.template = template.toSpliced(edit + 1, 0, contactMenu);
  menu.update();
}
