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

/**
 * For each message whether the expression is found in one of its texts, whatever the case. Some
 * expressions need hours for a text that was written for them: these fail after a second.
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

async function answerTo(request: MatchRequest): Promise<boolean[]> {
  const thread = await (worker ??= startWorker());
  thread.postMessage(request);
  try {
    for (;;) {
      const said = await inTime(nextMessage(thread));
      if (Array.isArray(said)) return said;
    }
  } catch (error) {
    thread.terminate();
    worker = undefined;
    throw error;
  }
}

async function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout>;
  const tooLong = new Promise<never>((_resolve, reject) => {
    const end = () => reject(new Error('The expression takes too long.'));
    timer = setTimeout(() => (timer = setTimeout(end, HEARING_MS)), LONGEST_MS - HEARING_MS);
  });
  try {
    return await Promise.race([answer, tooLong]);
  } finally {
    clearTimeout(timer!);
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
