import { passedOver } from './passed-over';
import type { Reading } from './reading';

/** So often another message comes and this one does not: a bad line must not hide any mail. */
const PROOFS = 3;

/**
 * The first of the messages that the server cannot tell of: it refuses, or hangs up, each time. None when it
 * gives nothing at all just now, or when it was the line.
 *
 * @param uids ascending, and not to be had in one go
 */
export async function brokenMessage(
  { connection, urgency, folder }: Reading,
  uids: readonly number[],
): Promise<number | undefined> {
  const comes = (some: readonly number[]) =>
    connection
      .once(urgency, session => session.inFolder(folder.path, open => open.listed(some)))
      .then(() => true)
      .catch(async () => {
        // The next one would be longer in coming after each loss, did this one not prove to be of use.
        await connection.use(urgency, session => session.proveAlive()).catch(() => undefined);
        return false;
      });
  // So many from the beginning come, and so many do not.
  let [good, bad] = [0, uids.length];
  while (bad - good > 1) {
    const middle = Math.floor((good + bad) / 2);
    if (await comes(uids.slice(0, middle))) good = middle;
    else bad = middle;
  }
  const suspect = uids[good];
  const other = uids[good === 0 ? uids.length - 1 : 0];
  if (suspect === other) return undefined;
  for (let proof = 0; proof < PROOFS; proof++) {
    if ((await comes([suspect])) || !(await comes([other]))) return undefined;
  }
  return suspect;
}

/** Without those that are known to be broken. */
export function soundOnes({ engine, folder }: Reading, uids: readonly number[]): readonly number[] {
  const broken = new Set(passedOver(engine, folder.id));
  return broken.size > 0 ? uids.filter(uid => !broken.has(uid)) : uids;
}
