import { Actions, Platform, localized, type Contact } from 'quenby-exports';

const { clipboardBridge, menuBridge } = Platform;

/** What can be done with somebody whose name or address stands in a message's header. */
export function showContactMenu(contact: Contact): void {
  const { email, name } = contact;
  menuBridge.popupTemplate([
    getSelection()?.type === 'Range'
      ? { role: 'copy' }
      : {
          label: localized('Copy "%@"', email),
          click: () => clipboardBridge.writeText(email),
        },
    {
      label: localized('Email %@', name || email),
      click: () => Actions.composeNewDraftToRecipient(contact),
    },
  ]);
}
