import { readHeaders, type PlannedSending } from '../message';
import type { OpenFolder } from './open-folder';

/** A message on the server, among others with the same Message-ID. */
export interface Copy {
  readonly uid: number;
  readonly digest: string;
  /** What its Date says, in Unix seconds. */
  readonly date: number;
  readonly plannedSending?: PlannedSending;
}

/** What a folder holds under a Message-ID, oldest first. `since`: as in `uidsOfMessageId`. */
export async function copiesIn(
  open: OpenFolder,
  headerMessageId: string,
  since?: Date,
): Promise<Copy[]> {
  const copies: Copy[] = [];
  const uids = await open.uidsOfMessageId(headerMessageId, since);
  for await (const { uid, headers } of open.summaries(uids)) {
    const read = readHeaders(headers, { time: Infinity, size: 0 });
    const { digest, date, plannedSending } = read;
    copies.push({ uid, digest, date, ...(plannedSending && { plannedSending }) });
  }
  return copies.sort((a, b) => a.uid - b.uid);
}
