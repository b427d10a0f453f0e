import { Actions, ChangeContactGroupMembershipTask, type ContactGroup } from 'quenby-exports';
import type { DragEvent } from 'react';
import { Store } from './contacts-window-store';
import { showGPeopleReadonlyNotice } from './gpeople-readonly-notice';

const CONTACTS = 'quenby-contacts-data';
const ACCOUNTS = 'quenby-accounts=';

/** Whether all that is dragged belongs to the group's account, and the group is not the one in view. */
export function acceptsContacts(group: ContactGroup, { dataTransfer }: DragEvent): boolean {
  const perspective = Store.perspective();
  if (perspective.type === 'group' && perspective.groupId === group.id) return false;
  const { types } = dataTransfer;
  // The browser writes the names of types in lower case.
  const accounts = `${ACCOUNTS}${group.accountId}`.toLowerCase();
  return types.includes(CONTACTS) && types.some(type => type.toLowerCase() === accounts);
}

export function dropContacts(group: ContactGroup, { dataTransfer }: DragEvent): void {
  const { ids } = JSON.parse(dataTransfer.getData(CONTACTS)) as { ids: readonly string[] };
  const contacts = Store.filteredContacts().filter(({ id }) => ids.includes(id));
  const [first] = contacts;
  if (!first || showGPeopleReadonlyNotice(first.accountId)) return;
  const direction = 'add';
  Actions.queueTask(ChangeContactGroupMembershipTask.forMoving({ contacts, group, direction }));
}
