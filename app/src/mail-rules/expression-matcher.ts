import { untilItSucceeds } from '../utils/until-it-succeeds';

/** What the page asks the worker. */
export interface MatchRequest {
  readonly expression: string;
  /** Of each message, everything in which the expression can be found. */
  readonly texts: readonly (readonly string[])[];
}

/** For one message. */
const LONGEST_MS = 1000;
/** When the page itself was held up, the answer may be there and only not have been heard yet. */
const HEARING_MS = 100;

let worker: Promise<Worker> | undefined;
let lastAnswer: Promise<unknown> = Promise.resolve();

/** How often each expression has taken too long. */
const timesTooSlow = new Map<string, number>();
/** Somebody may have written one text for it; after several it is the expression that is no good. */
const MOST_TIMES = 3;
/** Over half a minute: a browser may have no line to load the worker by. Other rules wait meanwhile. */
const MOST_STARTS = 7;

/**
 * For each message whether the expression is found in one of its texts, whatever the case. Some
 * expressions need hours for a text that was written for them: after a second that counts as not found.
 */
export function matchExpression(
  expression: string,
  texts: MatchRequest['texts'],
): Promise<boolean[]> {
  // Throws what is wrong with it before anything waits for an answer.
  new RegExp(expression, 'gi');
  // One after the other: nobody's second begins while somebody else's expression runs.
  const answer = lastAnswer.then(() => answerTo({ expression, texts }));
  lastAnswer = answer.catch(() => {});
  return answer;
}

async function answerTo({ expression, texts }: MatchRequest): Promise<boolean[]> {
  const matches: boolean[] = [];
  while (matches.length < texts.length) {
    const thread = await untilItSucceeds(startedWorker, MOST_STARTS);
    thread.postMessage({ expression, texts: texts.slice(matches.length) });
    try {
      while (matches.length < texts.length) {
        matches.push((await inTime(nextMessage(thread))) === true);
      }
    } catch (error) {
      thread.terminate();
      worker = undefined;
      const times = (timesTooSlow.get(expression) ?? 0) + 1;
      timesTooSlow.set(expression, times);
      if (!(error instanceof TooSlow) || times >= MOST_TIMES) throw error;
      matches.push(false);
    }
  }
  return matches;
}

class TooSlow extends Error {}

async function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout>;
  const tooLong = new Promise<never>((_resolve, reject) => {
    const end = () => reject(new TooSlow('The expression takes too long.'));
    timer = setTimeout(() => (timer = setTimeout(end, HEARING_MS)), LONGEST_MS - HEARING_MS);
  });
  try {
    return await Promise.race([answer, tooLong]);
  } finally {
    clearTimeout(timer!);
  }
}

/** One that could not be loaded says nothing of the next. */
async function startedWorker(): Promise<Worker> {
  worker ??= startWorker();
  try {
    return await worker;
  } catch (error) {
    worker = undefined;
    throw error;
  }
}

async function startWorker(): Promise<Worker> {
  const thread = new Worker('expression-worker.js');
  await nextMessage(thread);
  return thread;
}

function nextMessage(thread: Worker): Promise<unknown> {
  return new Promise((resolve, reject) => {
    thread.onmessage = ({ data }) => resolve(data);
    thread.onerror = ({ message }) => reject(new Error(`The expression worker failed: ${message}`));
  });
}
