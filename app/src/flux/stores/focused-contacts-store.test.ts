/*
 * Checks the ranking of a conversation's people as a plain function, then the store that shows one
 * of them. The second part opens a page in this process, puts contacts and a message in its
 * database, and drives the store through focus actions. Its steps build on each other: `seen`
 * gains one entry per notice, so an extra or a missing one fails the comparison.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { mailChangesIn, type MailChanges } from '../../../../testing/mail-changes';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';
import { CommandRegistry } from '../../registries/command-registry';
import { Contact } from '../models/contact';
import { Message } from '../models/message';
import { Thread } from '../models/thread';
import { participantsByRelevance } from './contact-relevance';

const people = (names: string) =>
  names
    .split(' ')
    .filter(Boolean)
    .map(name => new Contact({ name, email: name.includes('@') ? name : `${name}@${name}.org` }));
const message = ([from, to, cc = '', draft = '']: string[]) =>
  new Message({ from: people(from!), to: people(to!), cc: people(cc), draft: Boolean(draft) });

// Each row has a title, the own address, the messages as [from, to, cc, draft] and the expected
// names. A fourth entry that isn't empty makes the message a draft.
it.each([
  ['senders first', 'me@own.org', [['X', 'me@own.org Y', 'Z']], ['X', 'Y', 'Z', 'me@own.org']],
  [
    'whom one writes to',
    'me@own.org',
    [
      ['X', 'Y'],
      ['', 'W', 'V', 'draft'],
    ],
    ['W', 'V', 'X', 'Y'],
  ],
  ['colleagues last', 'me@own.org', [['X', 'boss@own.org Y']], ['X', 'Y', 'boss@own.org']],
  ['but not neighbours', 'me@gmail.com', [['X', 'b@gmail.com Y']], ['X', 'b@gmail.com', 'Y']],
  [
    'a mailbox once',
    'me@own.org',
    [
      ['a+x@a.org', 'X'],
      ['a@a.org', 'Y'],
    ],
    ['a@a.org', 'Y', 'X'],
  ],
  [
    'equals by age',
    'me@own.org',
    [
      ['', '', 'A B'],
      ['', '', 'C'],
    ],
    ['A', 'C', 'B'],
  ],
])('ranks %s', (_what, own, messages, ranked) => {
  expect(participantsByRelevance(messages.map(message), own).map(({ name }) => name)).toEqual(
    ranked,
  );
});

describe('the sidebar', () => {
  let page: PageInProcess;
  let mail: MailChanges;

  beforeAll(async () => {
    page = await PageInProcess.open({
      settings: {
        accounts: [{ id: 'a', emailAddress: 'me@own.org', __cls: 'Account' }],
        'core.workspace.mode': 'split',
      },
    });
    stubDocument();
    Object.assign(AppEnv, { commands: new CommandRegistry() });
    mail = await mailChangesIn(page);
  });
  afterAll(async () => {
    mail.close();
    await page.close();
    await removePagePrograms();
  });

  it('shows what the address book knows of somebody in the conversation', async () => {
    // Imported here and not at the top, because loading the module creates the store, which starts
    // listening at once. By now the page is there.
    const { Actions } = await import('../actions');
    const { FocusedContactsStore } = await import('./focused-contacts-store');
    const known = { id: 'c', accountId: 'a', email: 'X@X.org', name: 'Known as X' };
    const letter = message(['X', 'me@own.org Y']);
    mail.persist(new Contact({ ...known, refs: 5 }));
    mail.persist(Object.assign(letter, { id: 'm', threadId: 't', accountId: 'a', body: '' }));

    const seen: unknown[] = [];
    FocusedContactsStore.listen(() => seen.push(FocusedContactsStore.focusedContact()?.refs));
    const focus = (id: string) =>
      Actions.setFocus({ collection: 'thread', item: new Thread({ id, accountId: 'a' }) });
    focus('t');
    await eventually(() => expect(seen).toEqual([5]));
    // The record's id with the message's name: 'Known as X' is not shown.
    expect(FocusedContactsStore.focusedContact()).toMatchObject({ id: 'c', name: 'X' });
    // No new focus is needed, since the store keeps its query open.
    mail.persist(new Contact({ ...known, refs: 6 }));
    await eventually(() => expect(seen).toEqual([5, 6]));

    // The order is X, Y, own address. The address book has no Y, so the contact from the message
    // is shown, without refs.
    const [, colleague] = FocusedContactsStore.sortedContacts();
    Actions.focusContact(colleague!);
    await eventually(() => expect(seen).toEqual([5, 6, undefined]));
    expect(FocusedContactsStore.focusedContact()).toMatchObject({ name: 'Y' });
    focus('empty');
    await eventually(() => expect(FocusedContactsStore.sortedContacts()).toEqual([]));
    expect(FocusedContactsStore.focusedContact()).toBeNull();
  });
});
