import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';

/** Has `Date` count from another moment. Runs in Node and in pages, so it names nothing of this file. */
function shiftDate(offset: () => number): void {
  const Real = Date;
  const now = () => Real.now() + offset();
  globalThis.Date = new Proxy(Real, {
    apply: () => String(new Real(now())),
    construct: (_, values) => Reflect.construct(Real, values.length > 0 ? values : [now()]),
    get: (_, name) => (name === 'now' ? now : Reflect.get(Real, name)),
  });
}

/** A clock that a test can set, for a program of several processes. The computer's own stays as it is. */
export class SettableClock {
  private readonly pages = new Set<Page>();

  private constructor(private readonly folder: string) {}

  static async make(): Promise<SettableClock> {
    const clock = new SettableClock(await mkdtemp(join(tmpdir(), 'quenby-clock-')));
    await writeFile(clock.offsetFile, '0');
    const offset = `() => Number(require('node:fs').readFileSync('${clock.offsetFile}', 'utf8'))`;
    await writeFile(clock.program, `(${shiftDate.toString()})(${offset});`);
    return clock;
  }

  /** For the program that is to go by this clock. */
  get env(): Readonly<Record<string, string>> {
    return { NODE_OPTIONS: `--require=${this.program}` };
  }

  /** From the computer's own time. Pages do not notice. */
  async putForward(milliseconds: number): Promise<void> {
    await writeFile(this.offsetFile, String(milliseconds));
  }

  /** @param page has a clock of its own, which is right again when the page is new */
  async setBack(milliseconds: number, page: Page): Promise<void> {
    await this.putForward(-milliseconds);
    await page.evaluate(`globalThis.clockOffset = ${-milliseconds}`);
    if (this.pages.has(page)) return;
    this.pages.add(page);
    await page.evaluate(`(${shiftDate.toString()})(() => globalThis.clockOffset)`);
  }

  remove(): Promise<void> {
    return rm(this.folder, { recursive: true });
  }

  private get offsetFile(): string {
    return join(this.folder, 'offset');
  }

  private get program(): string {
    return join(this.folder, 'clock.cjs');
  }
}
