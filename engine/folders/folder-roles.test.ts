import { expect, it } from 'vitest';
import { EngineBed } from '../../testing/engine-bed';
import type { FolderJSON } from '../model-json';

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
