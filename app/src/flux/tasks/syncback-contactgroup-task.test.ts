import { expect, it } from 'vitest';
import { Contact } from '../models/contact';
import { ContactGroup } from '../models/contact-group';
import { ChangeContactGroupMembershipTask } from './change-contactgroup-membership-task';
import { DestroyContactGroupTask } from './destroy-contactgroup-task';
import { SyncbackContactGroupTask } from './syncback-contactgroup-task';

const group = new ContactGroup({ id: 'g', accountId: 'a', name: 'Club' });
const contact = (accountId: string) => new Contact({ id: 'c', accountId });

it('knows the way back from each change of a group', () => {
  const renamed = SyncbackContactGroupTask.forRenaming(group, 'Choir');
  expect(renamed).toMatchObject({ group: { id: 'g', name: 'Choir' }, previousName: 'Club' });
  expect(renamed.createUndoTask()).toMatchObject({ group: { name: 'Club' }, accountId: 'a' });
  expect(group.name).toBe('Club');
  expect(DestroyContactGroupTask.forRemoving(group).createUndoTask()).toMatchObject({
    ...{ group: { name: 'Club' }, accountId: 'a' },
  });
  const contacts = [contact('a')];
  const removed = ChangeContactGroupMembershipTask.forMoving({
    contacts,
    group,
    direction: 'remove',
  });
  expect(removed.description()).toBe('Removed 1 from Club');
  expect(removed.createUndoTask().description()).toBe('Added 1 to Club');
});

it.each([
  [['a', 'b'], 'all contacts must be in the same account'],
  [['b'], 'group must be in the same account'],
])('keeps accounts apart: %j', (accounts, message) => {
  const contacts = accounts.map(contact);
  expect(() =>
    ChangeContactGroupMembershipTask.forMoving({ contacts, group, direction: 'add' }),
  ).toThrow(message);
});
