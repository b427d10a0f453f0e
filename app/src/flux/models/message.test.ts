/*
 * Checks whom a reply goes to, and how a message lists its participants, counts as forwarded,
 * empty or hidden, introduces its text and survives a trip through JSON. The hub is set up once
 * for two accounts of the same user, and its message store hands out whatever the shared
 * conversation variable holds at that moment. Small helpers turn strings such as "ann, bob" into
 * contacts and back, so that the tables of cases can be read as plain names.
 */
import { describe, expect, it } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { Account } from './account';
import { Contact } from './contact';
import { Event } from './event';
import { File } from './file';
import { Folder } from './folder';
import { Message } from './message';
import { MessageUtils } from './message-utils';

/**
 * The store reads this at each call, so a test can put other messages in by assigning to it, and
 * has to empty it again afterwards.
 */
let conversation: Message[] = [];
// Messages here belong to a1, which makes "me" the reader. The address of "mum" is an account as
// well, but not the one the message lies in.
installHubForAccounts(
  [
    new Account({ id: 'a1', emailAddress: 'me@example.org' }),
    new Account({ id: 'a2', emailAddress: 'mum@example.org' }),
  ],
  { MessageStore: { items: () => conversation } as never },
);

/** "ann, bob" as a list of contacts. */
const people = (names = '') =>
  names.split(', ').flatMap(name => {
    // Splitting an empty string still gives one empty name, which must not become a contact.
    if (!name) return [];
    return new Contact({ name, email: name.includes('@') ? name : `${name}@example.org` });
  });
const namesOf = (contacts: readonly Contact[]) => contacts.map(contact => contact.name).join(', ');

interface Headers {
  readonly from?: string;
  readonly to?: string;
  readonly cc?: string;
  readonly replyTo?: string;
}
const messageWith = ({ from, to, cc, replyTo }: Headers) =>
  new Message({
    accountId: 'a1',
    from: people(from),
    to: people(to),
    cc: people(cc),
    replyTo: people(replyTo),
  });

describe('the recipients of a reply', () => {
  // Each row holds the headers, the addressee of a plain reply, then both fields of a reply to
  // all. With a reply address of "mum" on the user's own letter, the answer goes to "bob", since
  // that address is another mailbox of theirs; on Ann's letter it goes to "mum". Tags after a plus
  // and capitals do not make another mailbox, yet "+491" and "+492" have to stay two recipients.
  it.each<[string, Headers, reply: string, all: [to: string, cc: string]]>([
    ['others', { from: 'ann', to: 'me, bob', cc: 'cat' }, 'ann', ['ann', 'bob, cat']],
    ['nobody else', { from: 'ann', to: 'me' }, 'ann', ['ann', '']],
    ['who has another mailbox here', { from: 'mum', to: 'me' }, 'mum', ['mum', '']],
    ['whose mailbox is here as well', { from: 'ann', to: 'me, mum' }, 'ann', ['ann', 'mum']],
    ['who was written to', { from: 'me', to: 'bob', replyTo: 'mum' }, 'bob', ['bob', '']],
    ['them where they want it', { from: 'ann', to: 'me', replyTo: 'mum' }, 'mum', ['mum', '']],
    [
      'one who was written to',
      { from: 'me', to: 'bob, me', cc: 'me, cat' },
      'bob, me',
      ['bob, me', 'cat'],
    ],
    ['a list', { from: 'ann', to: 'list', replyTo: 'list' }, 'list', ['list', '']],
    [
      'a list that stands in the place of the sender',
      { from: 'list', to: 'list', replyTo: 'bob' },
      'bob',
      ['bob', 'list'],
    ],
    ['the sender, not oneself', { from: 'ann', to: 'bob', replyTo: 'me' }, 'ann', ['ann', 'bob']],
    [
      'a mailbox once',
      { from: 'ann', to: 'Ann+x@Example.org, bob, Bob+y@Example.org' },
      'ann',
      ['ann', 'bob'],
    ],
    [
      'telephones, which all begin with a plus',
      { from: 'ann', to: '+491@sms.example, +492@sms.example' },
      'ann',
      ['ann', '+491@sms.example, +492@sms.example'],
    ],
  ])('reach %s', (_whom, headers, reply, [to, cc]) => {
    const message = messageWith(headers);
    expect(namesOf(message.participantsForReply().to)).toBe(reply);
    const all = message.participantsForReplyAll();
    expect([namesOf(all.to), namesOf(all.cc)]).toEqual([to, cc]);
    // Replying to all is offered only if it would reach more than one recipient.
    expect(message.canReplyAll()).toBe(to.includes(', ') || cc !== '');
  });
});

it('goes on writing to the recipients of what was sent from another mailbox', () => {
  const sent = messageWith({ from: 'mum', to: 'bob' });
  // The address belongs to another account, so at first the message counts as somebody else's.
  // Lying in the sent folder is what makes it the user's own.
  expect(namesOf(sent.participantsForReply().to)).toBe('mum');
  sent.folder = new Folder({ role: 'sent' });
  expect(namesOf(sent.participantsForReply().to)).toBe('bob');
});

it('leaves out the alias of a colleague by whose letter the answer has come to their mailbox', () => {
  // Neither this letter nor the answers below have a thread id, so they count as one conversation.
  const letter = messageWith({ from: 'colleague', to: 'ann' });
  letter.folder = new Folder({ role: 'sent' });
  conversation = [letter];
  const copiedIn = (headers: Headers) =>
    namesOf(messageWith({ from: 'ann', ...headers }).participantsForReplyAll().cc);
  // No address of a1 is among the recipients, so senders of sent letters in the conversation are
  // left out. Once "me" is named, as in the next case, nobody is taken for an alias and
  // "colleague" stays.
  expect(copiedIn({ to: 'colleague', cc: 'bob' })).toBe('bob');
  // It may be a mailbox of their own.
  expect(copiedIn({ to: 'colleague, me', cc: 'bob' })).toBe('colleague, bob');
  conversation = [];
});

describe('Message', () => {
  it('lists each participant once, under each name', () => {
    const bob = (name: string) => new Contact({ name, email: 'bob@example.org' });
    // Names that differ only in case are one participant, and a contact without an address is
    // dropped. Blind copies are listed only on request.
    const message = new Message({
      to: [bob('Bob'), bob('BOB'), bob('Robert'), new Contact({ name: 'Nobody' })],
      from: people('ann'),
      bcc: people('cat'),
    });
    expect(namesOf(message.participants())).toBe('Bob, Robert, ann');
    expect(namesOf(message.participants({ includeFrom: false, includeBcc: true }))).toBe(
      'Bob, Robert, cat',
    );
  });

  // A subject that starts with "Re:" is not rescued by its body. In the body the mark has to begin
  // within the first 250 characters: at index 249 it counts, at 250 no longer.
  it.each([
    ['FWD: Lunch', undefined, true],
    ['Re: Fwd: Lunch', 'Forwarded message', false],
    ['Fw: Lunch', '<p>---- Forwarded message ----', true],
    ['Lunch', `${' '.repeat(249)}fwd`, true],
    ['Lunch', `${' '.repeat(250)}fwd`, false],
    ['Lunch', null, false],
  ])('with the subject %j and the body %j is forwarded: %s', (subject, body, isForwarded) => {
    expect(new Message({ subject, body }).isForwarded()).toBe(isForwarded);
  });

  // Entities are not decoded, so a lone "&nbsp;" counts as content, whereas a plain blank does
  // not.
  it.each([
    ['<p> </p>', true],
    ['<p>&nbsp;</p>', false],
    ['<signature>Ann</signature>\n', true],
    ['<signature>Ann\n</signature>', false],
    [undefined, true],
  ])('with the body %j is empty: %s', (body, isEmpty) => {
    expect(new Message({ body }).hasEmptyBody()).toBe(isEmpty);
  });

  // Hidden are ids that begin with "deleted-", and certain "via" names on letters to oneself.
  // Sender and recipient must match to the letter: "Ann@" against "ann@" leaves the message
  // visible.
  it.each([
    ['deleted-1', 'Ann', 'ann@example.org', true],
    ['1', 'Ann via Quenby', 'ann@example.org', true],
    ['1', 'Ann via Pellamy', 'ann@example.org', true],
    ['1', 'Ann via Quenby', 'Ann@example.org', false],
    ['1', 'Ann', 'ann@example.org', false],
  ])('%s from %s to %s is hidden: %s', (id, name, recipient, isHidden) => {
    const from = [new Contact({ name, email: 'ann@example.org' })];
    const message = new Message({ id, from, to: [new Contact({ email: recipient })] });
    expect(message.isHidden()).toBe(isHidden);
  });

  // Path, role and draft flag must all fit; each of the last three rows breaks one or more of
  // them.
  it.each([
    ['[Gmail]/All Mail', 'all', true, true],
    ['[Gmail]/All Mail', 'all', false, false],
    ['[Gmail]/Drafts', 'drafts', true, false],
    ['All Mail', 'all', true, false],
  ])('in %s (%s), as a draft: %s, is hidden: %s', (path, role, draft, isHidden) => {
    const folder = new Folder({ path, role });
    expect(new Message({ id: '1', draft, folder }).isHidden()).toBe(isHidden);
  });

  it('introduces its text in a reply', () => {
    // Months count from zero, so 2 is March. The date is built in local time, which keeps the
    // expected text the same in any time zone.
    const date = new Date(2024, 2, 7, 15, 5);
    const from = [new Contact({ name: 'Ann', email: 'ann@example.org' })];
    expect(new Message({ date, from }).replyAttributionLine()).toBe(
      'On Mar 7 2024, at 3:05 pm, Ann <ann@example.org> wrote:',
    );
    expect(new Message({ date }).replyAttributionLine()).toMatch(/, Unknown wrote:$/);
  });

  it('comes back whole from its JSON, with the keys that only writing adds', () => {
    const message = new Message({
      id: 'm1',
      accountId: 'a1',
      draft: true,
      date: new Date(1_700_000_000_000),
      headerMessageId: 'x@example.org',
      from: people('ann'),
      files: [new File({ id: 'f1' })],
      events: [new Event({ id: 'e1' })],
      folder: new Folder({ id: 'd1', path: 'Drafts' }),
    });
    const json = message.toJSON();
    // The date is written in seconds, and the one above is a whole second, so nothing is lost.
    expect(json).toMatchObject({
      aid: 'a1',
      hMsgId: 'x@example.org',
      date: 1_700_000_000,
      object: 'draft',
      file_ids: ['f1'],
      event_id: 'e1',
    });
    // Passing through a string leaves only plain data, as when the JSON comes from storage or over
    // a connection.
    const read = new Message(JSON.parse(JSON.stringify(json)));
    expect(read.toJSON()).toMatchObject({ ...json, from: [{ name: 'ann' }] });
    expect(read.folder).toBeInstanceOf(Folder);
    // When the two disagree, the object key wins over the draft flag.
    expect(new Message({ ...json, draft: true, object: 'message' }).draft).toBe(false);
  });
});

it('MessageUtils finds the inline pictures of a body', () => {
  const body = `<img src="cid:a1"><img src='cid:b2'><img src="https://example.org/c.png">`;
  // matchAll needs the global flag and works on a copy of the expression, so the shared one keeps
  // its position.
  const ids = Array.from(body.matchAll(MessageUtils.cidRegex), match => match[1]);
  expect(ids).toEqual(['a1', 'b2']);
});
