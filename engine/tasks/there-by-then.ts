import type { OpenFolder } from '../connection/open-folder';
import type { FolderState } from '../folders/folders';

/** What was known of a folder when the person decided about all that lies in it. */
export interface SeenThen {
  /** null when the folder had not been looked at yet. */
  readonly seen: Pick<FolderState, 'uidValidity' | 'uidNext'> | null;
  /** When that was, in Unix milliseconds. */
  readonly time: number;
}

/** The server's clock may be behind: rather leave something there than delete what nobody has seen. */
const CLOCKS_DISAGREE = 10 * 60_000;

/** Which of these messages lay in the folder by then: nothing else is meant. */
export async function thereByThen(
  open: OpenFolder,
  uids: readonly number[],
  { seen, time }: SeenThen,
): Promise<readonly number[]> {
  if (!seen) return open.arrivedBefore(new Date(time - CLOCKS_DISAGREE), uids);
  return seen.uidValidity === open.uidValidity ? uids.filter(uid => uid < seen.uidNext) : [];
}
