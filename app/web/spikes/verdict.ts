/** How a page that proves something tells the person before it, and a program that reads it, how it went. */
export type Mark = 'ok' | 'fail';

export interface Verdict {
  /** What the page says of itself. */
  readonly status: string;
  /** For whoever reads the page from outside. */
  readonly result: object;
}

interface Proof {
  /** As in the page's title. */
  readonly name: string;
  /** The global that holds the result. */
  readonly record: string;
  /** How many lines of an error's stack tell where the page failed. */
  readonly stackLines?: number;
}

export function out(message: string, mark?: Mark): void {
  const line = document.createElement('div');
  line.textContent = message;
  if (mark) line.className = mark;
  document.getElementById('log')!.append(line);
}

export function setStatus(text: string, mark: Mark): void {
  const status = document.getElementById('status')!;
  status.textContent = text;
  status.className = mark;
}

/** Whatever goes wrong in the steps is the page's verdict. */
export async function prove(
  { name, record, stackLines = 0 }: Proof,
  steps: () => Promise<Verdict>,
): Promise<void> {
  try {
    const { status, result } = await steps();
    setStatus(status, 'ok');
    document.title = `${name} SPIKE PASS`;
    Object.assign(globalThis, { [record]: { ok: true, ...result } });
  } catch (error) {
    const { message, stack } = error as Error;
    setStatus('FAIL', 'fail');
    out(message, 'fail');
    if (stack && stackLines > 0)
      out(
        stack
          .split('\n')
          .slice(1, 1 + stackLines)
          .join('  '),
      );
    document.title = `${name} SPIKE FAIL`;
    Object.assign(globalThis, { [record]: { ok: false, error: message } });
  }
}

export const wait = (milliseconds: number): Promise<void> =>
  new Promise(resolve => setTimeout(resolve, milliseconds));

/** Looks again and again, at most so many times, and gives what it saw last. */
export async function lookUntil<Seen>(
  look: () => Seen | Promise<Seen>,
  isEnough: (seen: Seen) => boolean,
  { every, times }: { every: number; times: number },
): Promise<Seen> {
  let seen = await look();
  for (let looks = 1; looks < times && !isEnough(seen); looks++) {
    await wait(every);
    seen = await look();
  }
  return seen;
}
