import type { Message } from '../flux/models/message';
import { keptStorage } from '../platform/kept-storage';
import type { FilterServerState } from './filter-server';

/** Until when an account's server may have forwarded mail without a mark that tells of it. */
const UNMARKED_UNTIL = 'quenby.sieve.unmarked-until.';
const STILL = 'Infinity';

/** Another program's script that files mail first leaves a copy without our marks. */
const FILES_MAIL = /^[^#\n]*\b(?:fileinto|keep)\b/m;

/** The server runs these scripts now. */
export function noteForwardMarks(
  accountId: string,
  { activeScript, quenbyScript }: Pick<FilterServerState, 'activeScript' | 'quenbyScript'>,
): void {
  const key = UNMARKED_UNTIL + accountId;
  const ours = quenbyScript ?? activeScript;
  const comesLate = ours !== activeScript && FILES_MAIL.test(activeScript);
  const isMarked = comesLate ? forwardsIn(ours) === 0 : marksForwards(ours);
  const known = keptStorage.getItem(key);
  if (!isMarked) keptStorage.setItem(key, STILL);
  else if (known === null || known === STILL) keptStorage.setItem(key, String(Date.now()));
}

/**
 * Whether the message would show that the mail server has forwarded it. Of others nobody can tell, and they must
 * not be forwarded twice.
 */
export function tellsOfForward({ accountId, date }: Message): boolean {
  const until = keptStorage.getItem(UNMARKED_UNTIL + accountId);
  return until !== null && date?.getTime() > Number(until);
}

function marksForwards(script: string): boolean {
  return (script.match(/addflag "quenby-forwards-/g)?.length ?? 0) >= forwardsIn(script);
}

function forwardsIn(script: string): number {
  return script.match(/^\s*redirect\b/gm)?.length ?? 0;
}
