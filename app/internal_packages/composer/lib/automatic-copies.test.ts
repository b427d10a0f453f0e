/*
 * Checks how the copies of a draft change with its sender, using three made-up accounts and one id
 * that none of them has.
 */
import { expect, it, vi } from 'vitest';
import { Message } from '../../../src/flux/models/message';
import { copiesFor } from './automatic-copies';

/**
 * Splitting an empty text gives one empty string, which is dropped here, so '' stands for nobody.
 */
const contacts = (text: string) => text.split(' ').flatMap(email => (email ? { email } : []));
vi.mock('quenby-exports', () => {
  const accounts: Record<string, object> = {
    client: { autoaddress: { type: 'bcc', value: 'archive@client' } },
    club: { autoaddress: { type: 'cc', value: 'board@club ann@home' } },
    home: { autoaddress: { type: 'bcc', value: '' } },
  };
  return {
    AccountStore: { accountForId: (id: string) => accounts[id] },
    ContactStore: { parseContactsInString: async (text: string) => contacts(text) },
  };
});

it.each([
  ['client', 'home', '', 'archive@client ben@home', '', 'ben@home'],
  ['client', 'club', 'ann@home', 'archive@client', 'ann@home board@club', ''],
  ['removed', 'client', 'archive@client', '', 'archive@client', ''],
])('from %s to %s, copies for %j and %j become %j and %j', async (...row) => {
  // In the first row archive@client leaves with its account and ben@home stays. In the last, the
  // former account is unknown, so nothing is taken away, and archive@client is not added to bcc
  // because cc has it.
  const [accountId, next, cc, bcc, nextCc, nextBcc] = row;
  const draft = new Message({ accountId, to: [], cc: contacts(cc), bcc: contacts(bcc) });
  expect(await copiesFor(next, () => draft)).toEqual({
    cc: contacts(nextCc),
    bcc: contacts(nextBcc),
  });
});
