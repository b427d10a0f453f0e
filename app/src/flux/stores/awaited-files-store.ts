import { QuenbyStore } from '../../global/quenby-store';

/**
 * Attachments that somebody has clicked on and that are still on their way. On a slow line that takes minutes, and they
 * should see that something happens.
 */
class AwaitedFiles extends QuenbyStore {
  /** Once for each click. */
  private readonly ids: string[] = [];

  has(fileId: string): boolean {
    return this.ids.includes(fileId);
  }

  async until<Result>(fileId: string, arrival: Promise<Result>): Promise<Result> {
    this.ids.push(fileId);
    this.trigger();
    try {
      return await arrival;
    } finally {
      this.ids.splice(this.ids.indexOf(fileId), 1);
      this.trigger();
    }
  }
}

export const AwaitedFilesStore = new AwaitedFiles();
