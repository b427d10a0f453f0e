import { Platform, localized, type Contact } from 'quenby-exports';
import { editContact, isEditable } from './contact-actions';
import { exportContactsToFile } from './vcf-import-export';

export function showContactMenu(contacts: readonly Contact[]): void {
  const [first] = contacts;
  if (!first) return;
  const edit = { label: localized('Edit'), click: () => editContact(first) };
  Platform.menuBridge.popupTemplate([
    ...(isEditable(contacts) ? [edit, { type: 'separator' as const }] : []),
    {
      label:
        contacts.length === 1
          ? localized('Export vCard...')
          : localized('Export %@ vCards...', contacts.length),
      click: () => void exportContactsToFile(contacts),
    },
  ]);
}
