/** One file that binds commands to keystrokes. */
export class KeymapFile {
  /** Commands in the order of the file. */
  bindings: Readonly<Record<string, readonly string[]>> = {};
  /** What is wrong with the text that was read last. */
  failure: Error | null = null;

  constructor(readonly path: string) {}

  /** Keeps the former bindings when the text makes no sense: somebody may be editing it. */
  read(text: string): void {
    try {
      this.bindings = bindingsOf(JSON.parse(text));
      this.failure = null;
    } catch (error) {
      this.failure = error as Error;
      console.error(`${this.path} could not be read`, error);
    }
  }
}

/** Of everything that the file holds only what can be a keystroke. */
export function bindingsOf(content: unknown): Record<string, string[]> {
  if (typeof content !== 'object' || content === null || Array.isArray(content)) return {};
  const entries = Object.entries(content).map(([command, value]) => {
    const keystrokes: unknown[] = Array.isArray(value) ? value : [value];
    return [command, keystrokes.filter(each => typeof each === 'string')] as const;
  });
  return Object.fromEntries(entries) as Record<string, string[]>;
}
