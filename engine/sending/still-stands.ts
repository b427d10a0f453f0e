import { setTimeout as pause } from 'node:timers/promises';
import { ConnectionLost } from '../connection/server-connection';
import type { Engine } from '../engine';
import { inTime } from '../in-time';
import { despiteLosses } from '../tasks/despite-losses';
import type { DecidedDraft } from './decided-draft';
import type { WrittenDraft } from './said-elsewhere';
import { findSent, verdictFromServer } from './traces';
import { NotFromHere, verdictOn } from './verdict';

const BETWEEN_LOOKS = 5000;
/** Some servers find nothing for a while, and a copy of sent mail may follow long after its draft has gone. */
const UNTIL_GONE = 20_000;

/**
 * Whether a draft that is about to leave still stands: resolves when it does, and otherwise fails with what has
 * become of it. To be asked for as long as nobody has got it from here: later, what lies among sent mail may be
 * our own copy.
 *
 * @param patience how long to wait for the server's answer, in milliseconds. Without one, the draft leaves.
 */
export async function requireStanding(
  engine: Engine,
  draft: WrittenDraft,
  decided: DecidedDraft,
  patience?: number,
): Promise<void> {
  let isMissing = false;
  const start = performance.now();
  // Also where the first look has taken as long.
  for (let looks = 0; looks < 2 || performance.now() - start < UNTIL_GONE; looks++) {
    const look = () => verdictFromServer(engine, draft, decided);
    const verdict = await answerInTime(engine, look, patience);
    if (verdict === 'none' && !isMissing) return;
    if (verdict === 'stands') return;
    if (typeof verdict === 'object') throw new NotFromHere(verdict);
    isMissing = true;
    await pause(BETWEEN_LOOKS);
  }
  throw new NotFromHere({ is: 'gone', replacedBy: [] });
}

/**
 * For a draft that no server has had: fails when it lies among sent mail. To be asked as `requireStanding`.
 *
 * @param patience how long to wait for the server's answer, in milliseconds. Without one, the draft leaves.
 */
export async function requireNeverSent(
  engine: Engine,
  draft: WrittenDraft,
  patience: number,
): Promise<void> {
  const verdict = await answerInTime(engine, () => verdictOnSent(engine, draft), patience);
  if (typeof verdict === 'object') throw new NotFromHere(verdict);
}

/** Fails when the draft lies among sent mail: it has left already. */
export async function requireUnsent(
  engine: Engine,
  draft: WrittenDraft,
  decided: DecidedDraft,
): Promise<void> {
  const verdict = await verdictOnSent(engine, draft, decided);
  if (typeof verdict === 'object') throw new NotFromHere(verdict);
}

async function verdictOnSent(engine: Engine, draft: WrittenDraft, decided?: DecidedDraft) {
  return verdictOn({ draft: 'unknown', sent: await findSent(engine, draft, decided) });
}

async function answerInTime<Answer>(
  engine: Engine,
  look: () => Promise<Answer>,
  patience: number | undefined,
): Promise<Answer | 'stands' | 'none'> {
  if (patience === undefined) {
    const { signal } = new AbortController();
    return answerOrStands(engine, despiteLosses(engine.server, look, false, signal));
  }
  let isOver = false;
  const lookUntilOver = async (): Promise<Answer | 'stands'> => {
    // Nobody waits any more then, and the look may be what breaks the connection each time.
    if (isOver) return 'stands';
    try {
      return await look();
    } catch (error) {
      if (error instanceof ConnectionLost) return lookUntilOver();
      throw error;
    }
  };
  return inTime(answerOrStands(engine, lookUntilOver()), patience).finally(() => {
    isOver = true;
  });
}

async function answerOrStands<Answer>(
  { log }: Engine,
  answer: Promise<Answer>,
): Promise<Answer | 'stands'> {
  try {
    return await answer;
  } catch (error) {
    // A message that never leaves would be worse than one that comes twice.
    log.write('Nobody knows what has become of a draft', error);
    return 'stands';
  }
}
