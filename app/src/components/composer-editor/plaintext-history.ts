/** Whoever pauses that long between two letters begins something new. */
const PAUSE_MS = 1000;

const MOST_STEPS = 100;

/**
 * The texts that somebody can go back to. The web engine forgets its own as soon as a line is wrapped.
 */
export class PlaintextHistory {
  private readonly earlier: string[] = [];
  private readonly later: string[] = [];
  private last = { kind: '', time: -Infinity };

  constructor(private present: string) {}

  /** @param kind one step is what changes the text in the same way without a pause */
  add(text: string, kind: string): void {
    if (text === this.present) return;
    const time = performance.now();
    const isSameStep = kind === this.last.kind && time - this.last.time < PAUSE_MS;
    if (!isSameStep) this.earlier.push(this.present);
    if (this.earlier.length > MOST_STEPS) this.earlier.shift();
    this.later.length = 0;
    this.last = { kind, time };
    this.present = text;
  }

  /** Null when there is nothing to take back. */
  undo(): string | null {
    return this.go(this.earlier, this.later);
  }

  redo(): string | null {
    return this.go(this.later, this.earlier);
  }

  private go(from: string[], to: string[]): string | null {
    const text = from.pop();
    if (text === undefined) return null;
    to.push(this.present);
    this.present = text;
    this.last = { kind: '', time: -Infinity };
    return text;
  }
}

/** Where the part ends in which a text differs from another. */
export function endOfDifference(text: string, other: string): number {
  const shorter = Math.min(text.length, other.length);
  let same = 0;
  while (same < shorter && text.at(-same - 1) === other.at(-same - 1)) same++;
  return text.length - same;
}

/** Where in the new text somebody is who was at this offset of the former one. */
export function placeAfterChange(text: string, former: string, offset: number): number {
  if (text.endsWith(former.slice(offset))) return text.length - (former.length - offset);
  return text.startsWith(former.slice(0, offset)) ? offset : endOfDifference(text, former);
}
