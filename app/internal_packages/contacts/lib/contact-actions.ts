import {
  Actions,
  ChangeContactGroupMembershipTask,
  DestroyContactTask,
  FocusedContentStore,
  type Contact,
} from 'quenby-exports';
import { Store } from './contacts-window-store';
import { showGPeopleReadonlyNotice } from './gpeople-readonly-notice';
import { mayLeaveForm } from './unsaved-form';

/** Whom the buttons and commands act on: the open contact, else the selected ones that are listed. */
export function contactsToActOn(): Contact[] {
  const source = Store.listSource();
  const focusedId = FocusedContentStore.focusedId('contact');
  const focused = focusedId && source.getById(focusedId);
  if (focused) return [focused];
  const selected = source.selection.items();
  if (selected.length === 0) return [];
  const listed = new Set(Store.filteredContacts().map(({ id }) => id));
  return selected.filter(({ id }) => listed.has(id));
}

export const isEditable = (contacts: readonly Contact[]) =>
  contacts.length === 1 && contacts[0]!.source !== 'mail';

export async function editContact(contact: Contact): Promise<void> {
  if (showGPeopleReadonlyNotice(contact.accountId)) return;
  if (Store.editing() === contact.id || !(await mayLeaveForm())) return;
  if (FocusedContentStore.focusedId('contact') !== contact.id) {
    Actions.setFocus({ collection: 'contact', item: contact });
  }
  Store.setEditing(contact.id);
}

export function deleteContacts(contacts: readonly Contact[]): void {
  const isReadonly = contacts.some(
    ({ source, accountId }) => source === 'gpeople' && showGPeopleReadonlyNotice(accountId),
  );
  if (isReadonly) return;
  const accountIds = [...new Set(contacts.map(({ accountId }) => accountId))];
  // Together, so that one undo brings back all.
  Actions.queueTasks(
    accountIds.map(accountId =>
      DestroyContactTask.forRemoving({
        contacts: contacts.filter(contact => contact.accountId === accountId),
      }),
    ),
  );
}

export function removeFromGroup(contacts: readonly Contact[]): void {
  const perspective = Store.perspective();
  if (perspective.type !== 'group' || contacts.length === 0) return;
  if (showGPeopleReadonlyNotice(perspective.accountId)) return;
  const group = Store.groups().find(({ id }) => id === perspective.groupId);
  if (!group) return;
  const direction = 'remove';
  Actions.queueTask(ChangeContactGroupMembershipTask.forMoving({ contacts, group, direction }));
}
