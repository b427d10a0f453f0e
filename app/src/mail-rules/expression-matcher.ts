/** What the page asks the worker. */
export interface MatchRequest {
  readonly expression: string;
  readonly texts: readonly string[];
}

const LONGEST_MS = 1000;
/** When the page itself was held up, the answer may be there and only not have been heard yet. */
const HEARING_MS = 100;

let worker: Promise<Worker> | undefined;
let lastAnswer: Promise<unknown> = Promise.resolve();

/**
 * Whether the expression is found in one of the texts, whatever the case. Some expressions need
 * hours for a text that was written for it: these fail after a second.
 */
export function matchesExpression(expression: string, texts: readonly string[]): Promise<boolean> {
  // Throws what is wrong with it before anything waits for an answer.
  new RegExp(expression, 'gi');
  // One after the other: nobody's second begins while somebody else's expression runs.
  const answer = lastAnswer.then(() => answerTo({ expression, texts }));
  lastAnswer = answer.catch(() => {});
  return answer;
}

async function answerTo(request: MatchRequest): Promise<boolean> {
  const thread = await (worker ??= startWorker());
  const answer = nextMessage<boolean>(thread);
  thread.postMessage(request);
  let timer: ReturnType<typeof setTimeout>;
  const tooLong = new Promise<never>((_resolve, reject) => {
    const end = () => reject(new Error('The expression takes too long.'));
    timer = setTimeout(() => (timer = setTimeout(end, HEARING_MS)), LONGEST_MS - HEARING_MS);
  });
  try {
    return await Promise.race([answer, tooLong]);
  } catch (error) {
    thread.terminate();
    worker = undefined;
    throw error;
  } finally {
    clearTimeout(timer!);
  }
}

async function startWorker(): Promise<Worker> {
  const thread = new Worker('expression-worker.js');
  await nextMessage(thread);
  return thread;
}

function nextMessage<Answer>(thread: Worker): Promise<Answer> {
  return new Promise((resolve, reject) => {
    thread.onmessage = ({ data }) => resolve(data);
    thread.onerror = ({ message }) => reject(new Error(`The expression worker failed: ${message}`));
  });
}
