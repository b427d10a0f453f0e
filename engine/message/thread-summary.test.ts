import { describe, expect, it } from 'vitest';
import type { ContactJSON, FolderReference, FolderRole } from '../model-json';
import { summarizeThread, type SummarizedMessage } from './thread-summary';

const OWN = ['ann@example.org', 'ann@alias.example'];
const person = (email: string, name = ''): ContactJSON => ({ name, email, __cls: 'Contact' });
const folder = (role: FolderRole, path: string = role): FolderReference => ({
  id: path,
  aid: 'a1',
  role,
  path,
  __cls: 'Folder',
});

function message(fields: Partial<SummarizedMessage>): SummarizedMessage {
  return {
    date: 1,
    draft: false,
    unread: false,
    starred: false,
    subject: 'Lunch',
    snippet: '',
    files: [],
    folder: folder('inbox'),
    from: [person('bob@example.org')],
    to: [person('ann@example.org')],
    cc: [],
    bcc: [],
    metadata: [],
    ...fields,
  };
}

const received = (date: number, role: FolderRole = 'inbox') =>
  message({ date, folder: folder(role) });
const sent = (date: number, role: FolderRole = 'sent') =>
  message({
    date,
    folder: folder(role),
    from: [person('Ann@Alias.example')],
    to: [person('bob@example.org')],
  });
const draft = (date: number) => message({ ...sent(date, 'drafts'), draft: true });
const toMyself = (date: number, role: FolderRole) =>
  message({ date, folder: folder(role), from: [person('ann@example.org')] });

describe('summarizeThread', () => {
  it.each<[string, SummarizedMessage[], { fmt: number; lmrt: number; lmst?: number }]>([
    ['an answered message', [sent(3), received(2)], { fmt: 2, lmrt: 2, lmst: 3 }],
    ['messages without an answer', [draft(2), sent(3), sent(4)], { fmt: 2, lmrt: 3, lmst: 4 }],
    [
      'mail sent from another program',
      [received(1), sent(2, 'archive')],
      { fmt: 1, lmrt: 1, lmst: 2 },
    ],
    [
      'a reminder to oneself',
      [toMyself(1, 'sent'), toMyself(5, 'inbox')],
      { fmt: 1, lmrt: 5, lmst: 1 },
    ],
    ['spam that joins a conversation', [received(1), received(9, 'spam')], { fmt: 1, lmrt: 1 }],
    ['spam alone', [received(9, 'spam'), received(8, 'spam')], { fmt: 8, lmrt: 9 }],
    ['spam that joins a message', [received(1, 'spam'), sent(2)], { fmt: 1, lmrt: 2, lmst: 2 }],
    ['a draft alone', [draft(4)], { fmt: 4, lmrt: 4 }],
  ])('tells when mail came and went: %s', (_name, messages, times) => {
    const { fmt, lmrt, lmst } = summarizeThread(messages, OWN);
    expect({ fmt, lmrt, lmst }).toEqual({ lmst: undefined, ...times });
  });

  it('lists each folder once, the one the thread would leave first', () => {
    const roles = ['drafts', 'sent', 'trash', 'all', 'archive', 'inbox', 'inbox'] as const;
    const messages = [
      ...roles.map(role => received(1, role)),
      message({ folder: folder('', 'Work') }),
    ];
    expect(summarizeThread(messages, OWN).folders.map(({ id }) => id)).toEqual([
      'inbox',
      'Work',
      'archive',
      'all',
      'trash',
      'sent',
      'drafts',
    ]);
  });

  it.each([
    ['trash', 'Trash', false],
    ['all', '[Gmail]/All Mail', true],
  ] as const)('is not marked by what the reader hides in %s', (role, path, draft) => {
    const hidden = message({ unread: true, starred: true, folder: folder(role, path), draft });
    expect(summarizeThread([received(1), hidden], OWN)).toMatchObject({
      unread: false,
      starred: false,
      inAllMail: true,
    });
    expect(summarizeThread([hidden], OWN)).toMatchObject({
      unread: true,
      starred: true,
      inAllMail: false,
    });
  });

  it('names the senders, then the others, each once and by name', () => {
    const messages = [
      message({ date: 1, to: [person('ann@example.org'), person('Cem@example.org')] }),
      message({
        date: 2,
        from: [person('dora@example.org')],
        cc: [person('BOB@example.org', 'Bob')],
      }),
    ];
    const { participants } = summarizeThread(messages, OWN);
    expect(participants.map(({ name, email }) => name || email)).toEqual([
      'Bob',
      'dora@example.org',
      'ann@example.org',
      'Cem@example.org',
    ]);
    const crowd = message({
      to: Array.from({ length: 80 }, (_, i) => person(`p${i}@example.org`)),
    });
    expect(summarizeThread([crowd], OWN).participants).toHaveLength(50);
  });
});
