import { execFileSync } from 'node:child_process';
import { chownSync } from 'node:fs';
import { userInfo } from 'node:os';

/** The system user that the mail server runs as, and that its files belong to. */
export interface ServerUser {
  readonly name: string;
  readonly group: string;
  /** Set when it is not the user of this process. */
  readonly ids?: { readonly uid: number; readonly gid: number };
}

const idOf = (...args: string[]) => execFileSync('id', args, { encoding: 'utf8' }).trim();

let found: ServerUser | undefined;

/** Looked up once: each test of the engine starts a server of its own. */
export const serverUser = (): ServerUser => (found ??= findServerUser());

/** Dovecot refuses to open the mail of root, so root starts it as "nobody". */
function findServerUser(): ServerUser {
  if (process.getuid!() !== 0) return { name: userInfo().username, group: idOf('-gn') };
  return {
    name: 'nobody',
    group: idOf('-gn', 'nobody'),
    ids: { uid: Number(idOf('-u', 'nobody')), gid: Number(idOf('-g', 'nobody')) },
  };
}

/** Hands files made by this process to the server's user. */
export function giveTo(user: ServerUser, ...paths: readonly string[]): void {
  if (!user.ids) return;
  for (const path of paths) chownSync(path, user.ids.uid, user.ids.gid);
}
