/** Brings to the hosted service what was written here, when it could not be told of it at once. */
import { Actions } from '../../flux/actions';
import type { BrowserDatabase } from '../browser-database';
import { discardsToRepeat } from './discarded-drafts';
import { savesToRepeat } from './local-drafts';
import { deliverWriting } from './written-tasks';

const FIRST_PAUSE_MS = 30_000;
const LONGEST_PAUSE_MS = 10 * 60_000;

/** By account: how long the next try has to wait. */
const pauses = new Map<string, number>();
const timers = new Map<string, ReturnType<typeof setTimeout>>();

export async function repeatSaves(webDb: BrowserDatabase, accountId: string): Promise<void> {
  clearTimeout(timers.get(accountId));
  timers.delete(accountId);
  const saves = await savesToRepeat(webDb, accountId);
  if (saves.length > 0) Actions.queueTasks(saves);
  deliverWriting(webDb, accountId).catch(() => repeatSavesLater(webDb, accountId));
  await repeatDiscards(webDb);
}

export async function repeatDiscards(webDb: BrowserDatabase): Promise<void> {
  const discards = await discardsToRepeat(webDb);
  if (discards.length > 0) Actions.queueTasks(discards);
}

/** The stream of changes may go on all the while, so that no new connection would lead to another try. */
export function repeatSavesLater(webDb: BrowserDatabase, accountId: string): void {
  if (timers.has(accountId)) return;
  const pause = pauses.get(accountId) ?? FIRST_PAUSE_MS;
  pauses.set(accountId, Math.min(2 * pause, LONGEST_PAUSE_MS));
  timers.set(
    accountId,
    setTimeout(() => void repeatSaves(webDb, accountId), pause),
  );
}

export function noteArrival(accountId: string): void {
  pauses.delete(accountId);
}
