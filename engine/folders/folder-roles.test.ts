import { describe, expect, it } from 'vitest';
import { EngineBed } from '../../testing/engine-bed';
import type { ListedFolder } from '../connection/imap-session';
import type { FolderJSON, FolderRole } from '../model-json';
import { assignRoles } from './folder-roles';

const listed = (path: string, use: Partial<ListedFolder> = {}): ListedFolder => ({
  ...{ path, delimiter: '/', flags: new Set() },
  ...use,
});
const byName = { specialUse: '\\Sent', specialUseSource: 'name' } as const;
const marked = { specialUse: '\\Sent', specialUseSource: 'extension' } as const;

it.each<[string, ListedFolder[], Record<string, FolderRole>, string]>([
  ['the well-known name', [listed('Mail'), listed('Sent', byName)], {}, 'Sent'],
  // Not in the list: the name "Sent" above other folders, which the listing has found best.
  ['a name that can hold mail', [listed('2009/Sent'), listed('Sent Items')], {}, 'Sent Items'],
  [
    'the folder used until now',
    [listed('Sent', byName), listed('Sent Items')],
    { 'Sent Items': 'sent' },
    'Sent Items',
  ],
  [
    "the server's word before that",
    [listed('Sent', marked), listed('Sent Items')],
    { 'Sent Items': 'sent' },
    'Sent',
  ],
  [
    'the folder that is marked, also when the server does not say that it marks any',
    [listed('Sent Items'), listed('Post', { flags: new Set(['\\Sent']) })],
    {},
    'Post',
  ],
])('keeps sent mail in %s', (_which, folders, former, expected) => {
  const roles = assignRoles(folders, new Map(), new Map(Object.entries(former)));
  expect([...roles].filter(([, role]) => role === 'sent')).toEqual([[expected, 'sent']]);
});

it.each<[string, Record<string, FolderRole>, string]>([
  ['letters and answers were to be together', { INBOX: 'sent' }, 'INBOX'],
  ['new mail was to show elsewhere', { INBOX: 'sent', Sorted: 'inbox' }, 'Sorted'],
  ['that folder is gone', { INBOX: 'archive', Gone: 'inbox' }, 'INBOX'],
])('has an inbox when %s', (_when, chosen, expected) => {
  const folders = ['Sent', 'INBOX', 'Sorted'].map(path => listed(path));
  const roles = assignRoles(folders, new Map(Object.entries(chosen)));
  expect([...roles].filter(([, role]) => role === 'inbox')).toEqual([[expected, 'inbox']]);
});

describe('on a server', () => {
  const names = { Gesendet: null, Papierkorb: null, Brouillons: null };
  const bed = new EngineBed({ imap: { specialUse: false, folders: names } });

  it('knows folders by their names where the server does not tell their use', async () => {
    const engine = await bed.start();
    await engine.waitForObject('Folder');
    const roles = bed.stored<FolderJSON>('Folder').map(({ path, role }) => [path, role]);
    expect(Object.fromEntries(roles)).toMatchObject({
      INBOX: 'inbox',
      Gesendet: 'sent',
      Papierkorb: 'trash',
      Brouillons: 'drafts',
    });
    expect(roles.map(([path]) => path)).not.toContain('Sent');
  });
});
