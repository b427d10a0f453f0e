import type { EngineLineName } from '../../app/src/platform/host-requests';

/**
 * What engines have said and a page may yet hand on to others. It only names the lines: sending some
 * hundred kilobytes back would hold up whoever uses its window.
 */
export class SaidLines {
  /** By run, then by number. */
  private readonly runs = new Map<number, { next: number; readonly lines: Map<number, string> }>();

  /** Gives the number of the first. */
  add(run: number, lines: readonly string[]): number {
    const said = this.runs.get(run) ?? { next: 0, lines: new Map() };
    this.runs.set(run, said);
    const first = said.next;
    for (const line of lines) said.lines.set(said.next++, line);
    return first;
  }

  /** Pages hand lines on in their order: nobody will ask for those before this one. */
  take({ run, number }: EngineLineName): string | undefined {
    const lines = this.runs.get(run)?.lines;
    const line = lines?.get(number);
    for (const earlier of lines?.keys() ?? []) {
      if (earlier > number) break;
      lines!.delete(earlier);
    }
    return line;
  }

  forget(run: number) {
    this.runs.delete(run);
  }
}
