import { hash, randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { MessageFlags, OpenFolder } from '../connection/open-folder';
import type { StateFile } from '../state-file';

/** By which other computers know this one. */
export const claimTables = [
  'CREATE TABLE IF NOT EXISTS ComputerName (name TEXT PRIMARY KEY) WITHOUT ROWID',
];

/** The matter of a draft that a computer is going to send. */
export const SENDS = 'sends';

const MOST_TRIES = 10;
const LONGEST_BACK_OFF = 400;

/** Who may do something that must happen once, although several computers are about to do it. */
export type Claim =
  | { readonly holder: 'us' }
  | { readonly holder: 'another computer'; readonly keyword: string }
  /** The server keeps no marks of ours. */
  | { readonly holder: 'nobody' };

/**
 * Claims a message on the server by a keyword that names the matter and this computer. One keyword for
 * each claim would be clearer, but servers keep every keyword that a folder has ever seen. Resolves with
 * undefined when the message is gone.
 *
 * @param matter what is to be done, in lower-case letters, digits and "-"
 */
export async function claimMessage(
  open: OpenFolder,
  uid: number,
  matter: string,
  state: StateFile,
): Promise<Claim | undefined> {
  const ours = keywordFor(matter, state);
  const otherClaim = ({ flags }: MessageFlags) =>
    keywordsFor(matter, flags).find(keyword => keyword !== ours);
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const before = await open.currentFlags(uid);
    if (!before) return undefined;
    const earlier = otherClaim(before);
    if (earlier) return { holder: 'another computer', keyword: earlier };
    if (before.flags.has(ours)) return { holder: 'us' };
    if (!open.keepsKeywords) break;
    await open.addFlagIfUnchanged(before, ours);
    const after = await open.currentFlags(uid);
    if (!after?.flags.has(ours)) continue;
    if (!otherClaim(after)) return { holder: 'us' };
    // Without a count of changes two can come at the same moment. Then neither has it.
    await open.removeFlags([uid], [ours]);
    await pause(Math.random() * LONGEST_BACK_OFF);
  }
  return { holder: 'nobody' };
}

/** Says that this computer is at it. */
export function keywordFor(matter: string, state: StateFile): string {
  return `quenby-${matter}-${nameOfComputer(state)}`;
}

/** Those of all computers, among a message's marks. */
export function keywordsFor(matter: string, flags: ReadonlySet<string>): string[] {
  return [...flags].filter(flag => flag.startsWith(`quenby-${matter}-`));
}

/** The same for as long as the account is on this computer. */
export function nameOfComputer(state: StateFile): string {
  const known = state.get<{ name: string }>('SELECT name FROM ComputerName');
  const name = known?.name ?? randomUUID();
  if (!known) state.run('INSERT INTO ComputerName (name) VALUES (?)', name);
  // People copy their files to their next computer, and go on using both.
  return hash('sha256', `${name} ${state.fileNumber}`).slice(0, 8);
}
