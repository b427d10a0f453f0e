import { ServerRefusal } from './connection/server-refusal';
import { inTime } from './in-time';
import { OwedWork } from './owed-work';

/** In milliseconds. The next engine waits for the end of this one. */
const LONGEST_FAREWELL = 3000;

/** Messages that the mail server is to take in. While the mailbox there is full, they are safe here only. */
export class OwedMessages extends OwedWork {
  /** Called when `lackRoom` has changed. */
  onRoomChange: () => void = () => undefined;
  private readonly withoutRoom = new Set<string>();

  /** Nobody writes on here: what is owed is due at once. */
  protected isLeaving = false;

  /** Before the engine ends. Whoever goes on with a draft on another device then finds the last words there. */
  async bringLast(): Promise<void> {
    this.isLeaving = true;
    await inTime(this.whenTried(), LONGEST_FAREWELL);
  }

  /** Whether the server has refused some of them because the mailbox is full. */
  get lackRoom(): boolean {
    return this.withoutRoom.size > 0;
  }

  /** @param id the same for all versions of the message: a refused draft may be changed before the next try */
  protected async bring(id: string, work: Promise<void>): Promise<void> {
    try {
      await work;
    } catch (error) {
      if (error instanceof ServerRefusal && error.isForWantOfRoom) {
        this.change(() => this.withoutRoom.add(id));
      }
      throw error;
    }
    this.change(() => this.withoutRoom.delete(id));
  }

  /** All others have been sent or deleted meanwhile. */
  protected noteOwed(ids: readonly string[]): void {
    this.change(() => {
      for (const id of this.withoutRoom) if (!ids.includes(id)) this.withoutRoom.delete(id);
    });
  }

  private change(update: () => void): void {
    const before = this.lackRoom;
    update();
    if (this.lackRoom !== before) this.onRoomChange();
  }
}
