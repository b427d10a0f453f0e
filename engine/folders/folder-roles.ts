import type { ListedFolder } from '../connection/imap-session';
import type { FolderRole } from '../model-json';

const ROLE_OF_USE: Readonly<Record<string, FolderRole>> = {
  '\\Inbox': 'inbox',
  '\\Sent': 'sent',
  '\\Drafts': 'drafts',
  '\\Junk': 'spam',
  '\\Archive': 'archive',
  '\\Trash': 'trash',
  '\\All': 'all',
  '\\Flagged': 'starred',
};

/** Stems of the words for these folders, for servers whose folders have names of their own. */
const COULD_BE: Readonly<Partial<Record<FolderRole, RegExp>>> = {
  sent: /sent|outbox|gesend|envoy|enviad|inviat|verzond|skick|sendt|sänt|wysłan|odeslan|отправл|送信|已发|寄件/i,
  drafts:
    /draft|entw|brouillon|borrador|rascunho|bozz|concept|utkast|klad|szkic|koncept|чернов|下書|草稿/i,
  trash:
    /trash|delet|\bbin\b|papierkorb|gelösch|corbeille|supprim|papelera|lixeira|eliminad|cestino|prullen|papper|papir|kosz|koš|корзин|удал|ごみ|已删|垃圾桶/i,
};

/**
 * Which folder is the inbox, which holds sent mail and so on. The person's own choice counts most,
 * then what the server says, then well-known names; each role has one holder. `chosen`: roles by
 * path.
 */
export function assignRoles(
  folders: readonly ListedFolder[],
  chosen: ReadonlyMap<string, FolderRole>,
): Map<string, FolderRole> {
  const roles = new Map<string, FolderRole>();
  const taken = new Set<FolderRole>(['']);
  const give = (path: string, role: FolderRole | undefined) => {
    if (!role || roles.has(path) || taken.has(role)) return;
    roles.set(path, role);
    taken.add(role);
  };
  for (const { path } of folders) give(path, chosen.get(path));
  // The listing has already weighed the server's word against names, and found one holder each.
  for (const { path, specialUse } of folders) give(path, ROLE_OF_USE[specialUse ?? '']);
  for (const { path, flags } of folders) if (flags.has('\\Important')) give(path, 'important');
  for (const { path } of folders) if (!roles.has(path)) roles.set(path, '');
  return roles;
}

/**
 * The roles for which a folder has to be made. Not when some folder without a role may be meant for
 * it: then the person chooses, instead of finding their mail in two places.
 */
export function missingRoles(
  roles: ReadonlyMap<string, FolderRole>,
): ('sent' | 'drafts' | 'trash')[] {
  const held = new Set(roles.values());
  const free = [...roles].filter(([, role]) => role === '').map(([path]) => path);
  return (['sent', 'drafts', 'trash'] as const).filter(
    role => !held.has(role) && !free.some(path => COULD_BE[role]?.test(path)),
  );
}
