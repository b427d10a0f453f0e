import type { ImapSession, ListedFolder } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { MailChange } from '../mail/mail-change';
import type { FolderJSON, FolderRole } from '../model-json';
import { noteRenamedSight } from '../sync/first-sight';
import { chosenRoles, noteRenamedChoice } from './chosen-roles';
import { assignRoles, missingRoles } from './folder-roles';
import { renamedFolders } from './renamed-folders';
import { namespaceOfNewFolders, withoutRepeating } from './repeating-folders';
import { rolesInUse } from './roles-in-use';
import { giveSnoozedRole } from './snoozed-folder';

const NEW_FOLDER_NAMES = { sent: 'Sent', drafts: 'Drafts', trash: 'Trash' } as const;

/** A folder that is shown, but is made only when something is moved there. */
const NOT_ON_SERVER = { uidValidity: 0, uidNext: 1, highestModseq: '' };

/**
 * Brings the rows of folders in line with the server's, and makes the ones nobody can do without.
 * Returns what the server listed, with counts if it gives them in one answer. `renamedHere`: what this
 * engine has just renamed, by the new paths.
 */
export async function refreshFolders(
  session: ImapSession,
  engine: Engine,
  renamedHere: ReadonlyMap<string, FolderJSON> = new Map(),
): Promise<readonly ListedFolder[]> {
  // At first sight only the names matter, and counting can take long.
  const isKnown = engine.folders.all().length > 0;
  const everything = await session.list(isKnown);
  let listed = selectableFolders(session, everything);
  const renamed = await renamedFolders(session, engine, listed, renamedHere);
  for (const [path, folder] of renamed) {
    noteRenamedChoice(engine.state, folder.path, path);
    noteRenamedSight(engine.state, folder.path, path);
  }
  const chosen = chosenRoles(engine.state);
  const former = isKnown ? formerRoles(engine) : await rolesInUse(session, listed);
  let roles = assignRoles(listed, chosen, former);
  if (![...roles.values()].includes('inbox')) {
    throw new KeyedError('ErrorInvalidAccount', 'The account has no inbox');
  }
  const missing = missingRoles(roles);
  if (missing.length > 0 && (await makeFolders(session, engine, missing))) {
    listed = selectableFolders(session, await session.list(isKnown));
    roles = assignRoles(listed, chosen, former);
  }
  const listedPaths = new Set(roles.keys());
  giveSnoozedRole(roles, engine, namespaceOfNewFolders(session, everything));
  engine.store.change('now', change => saveFolders(change, engine, roles, renamed, listedPaths));
  return listed;
}

/** By path. Where snoozed mail lies follows from the settings. */
function formerRoles({ folders }: Engine): Map<string, FolderRole> {
  const known = folders.all().filter(({ role }) => role !== 'snoozed');
  return new Map(known.map(({ path, role }) => [path, role]));
}

function selectableFolders(
  session: ImapSession,
  listed: readonly ListedFolder[],
): readonly ListedFolder[] {
  // There a message in several folders is known as one, and what is archived lies among all mail alone.
  const holding = session.offers('X-GM-EXT-1') ? listed : withoutRepeating(listed);
  return holding.filter(({ flags }) => !flags.has('\\Noselect'));
}

/** True when a folder was made. */
async function makeFolders(
  session: ImapSession,
  { log }: Engine,
  roles: readonly (keyof typeof NEW_FOLDER_NAMES)[],
): Promise<boolean> {
  let isMade = false;
  for (const role of roles) {
    try {
      await session.createFolder(session.namespace.prefix + NEW_FOLDER_NAMES[role]);
      isMade = true;
    } catch (error) {
      // The client tells the person when a task needs the folder.
      if (!(error instanceof ServerRefusal)) throw error;
      log.write(`The server does not let us make a folder for ${role}`, error);
    }
  }
  return isMade;
}

function saveFolders(
  change: MailChange,
  { account, folders, ids }: Engine,
  roles: ReadonlyMap<string, FolderRole>,
  renamed: ReadonlyMap<string, FolderJSON>,
  listed: ReadonlySet<string>,
): void {
  const present = new Set<string>();
  // First of all, as other folders may have their names now.
  for (const [path, role] of roles) {
    const old = renamed.get(path);
    if (old) folders.rename(change, old, { id: ids.folder(path), path, role });
  }
  for (const [path, role] of roles) {
    const id = ids.folder(path);
    present.add(id);
    if (folders.get(id)?.role === role) continue;
    folders.save(change, { id, aid: account.id, role, path, __cls: 'Folder' });
    if (!listed.has(path)) folders.beginEmpty(change, id, NOT_ON_SERVER);
  }
  for (const { id } of folders.all()) {
    if (!present.has(id)) folders.remove(change, id);
  }
}
