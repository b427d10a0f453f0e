import { hasNoRoom } from '../database/sqlite-file';

export const UNTIL_ROOM_IS_THERE = 5000;

/** Writes that follow each other. While the disk is full they wait, and keep their order. */
export class OrderedWrites {
  private readonly waiting: (() => void)[] = [];
  private nextTry: NodeJS.Timeout | undefined;

  /** `report` hears of each write that has failed, also of those that are tried again. */
  constructor(private readonly report: (error: unknown) => void) {}

  get areWaiting(): boolean {
    return this.waiting.length > 0;
  }

  /** Done at once unless others wait. One that finds no room runs again. */
  add(write: () => void): void {
    this.waiting.push(write);
    if (this.waiting.length === 1) this.run();
  }

  end(): void {
    clearTimeout(this.nextTry);
  }

  private run(): void {
    for (; this.waiting.length > 0; this.waiting.shift()) {
      try {
        this.waiting[0]();
      } catch (error) {
        this.report(error);
        if (!hasNoRoom(error)) continue;
        this.nextTry = setTimeout(() => this.run(), UNTIL_ROOM_IS_THERE);
        return;
      }
    }
  }
}
