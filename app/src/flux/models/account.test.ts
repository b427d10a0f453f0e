/*
 * Checks the account model on its own: defaults for missing fields, independent settings in
 * clones, sender contacts built from aliases, and the folder that a removed thread goes to. Only
 * the removal tests need surroundings, a stubbed hub for the folders and a stubbed AppEnv for the
 * preference.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { Account } from './account';
import { Folder } from './folder';

const account = new Account({
  id: 'a1',
  name: 'Ann Lee',
  emailAddress: 'ann@example.org',
  provider: 'office365',
  settings: { imap_host: 'mail.example.org', imap_password: 'secret' },
});

afterEach(() => vi.unstubAllGlobals());

describe('Account', () => {
  it('fills in what a stored account lacks', () => {
    // The constructor runs before there is an address, so the label can only be filled in after
    // the JSON is read.
    const read = new Account().fromJSON({ id: 'a1', emailAddress: 'ann@example.org' });
    expect(read).toMatchObject({
      label: 'ann@example.org',
      aliases: [],
      syncState: 'ok',
      autoaddress: { type: 'bcc', value: '' },
      authedAt: new Date(0),
      color: '',
    });
    expect(read.toJSON()).toMatchObject({ settings: {}, authedAt: 0 });
  });

  it('gives its clones settings of their own', () => {
    const clone = account.clone();
    delete clone.settings.imap_password;
    expect(account.settings.imap_password).toBe('secret');
  });

  // An alias with an address is used as it is; one with only a name borrows the account's address,
  // also for its id; an empty one gives the plain sender.
  it.each([
    [
      'Ann at work <work@example.org>',
      'local-a1-work@example.org',
      'Ann at work',
      'work@example.org',
    ],
    ['Ann the Great', 'local-a1-ann@example.org', 'Ann the Great', 'ann@example.org'],
    ['', 'local-a1-me', 'Ann Lee', 'ann@example.org'],
  ])('sends as %j with the id %s', (alias, id, name, email) => {
    expect(account.meUsingAlias(alias)).toMatchObject({ id, name, email, accountId: 'a1' });
  });

  it('names its provider', () => {
    expect(account.displayProvider()).toBe('Office 365');
    expect(new Account({ provider: 'fastmail' }).displayProvider()).toBe('fastmail');
  });

  describe('removing a thread', () => {
    const archive = new Folder({ role: 'archive' });
    const trash = new Folder({ role: 'trash' });
    const installFolders = (found: Folder | null) =>
      installHubForAccounts([account], {
        CategoryStore: {
          getArchiveCategory: () => found,
          getTrashCategory: () => trash,
        } as never,
      });
    beforeEach(() => installFolders(archive));

    it.each([
      ['archives it', false, archive, archive],
      ['moves it to trash when the user prefers that', true, archive, trash],
      ['moves it to trash without an archive', false, null, trash],
    ])('%s', (_what, backspaceDelete, found, destination) => {
      // Answers every config key with the same value; the code under test asks for just one.
      vi.stubGlobal('AppEnv', { config: { get: () => backspaceDelete } });
      // Replaces the hub from the setup, since the third case needs an account without an archive.
      installFolders(found);
      expect(account.preferredRemovalDestination()).toBe(destination);
    });
  });
});
