import type { OpenFolder } from './open-folder';

/**
 * Asks the server at once for what comes next: the main thread is busy with storing what came before, and
 * this one would only wait for its next question.
 */
export class AnswersAhead<Item> {
  private ahead: { readonly name: string; readonly items: Promise<Item[]> } | undefined;

  /** `next`: the messages about which `ask` will be asked after these. */
  async get(
    { uidValidity, path }: OpenFolder,
    uids: readonly number[],
    next: readonly number[],
    ask: (uids: readonly number[]) => Promise<Item[]>,
  ): Promise<Item[]> {
    const nameOf = (some: readonly number[]) => [uidValidity, path, ...some].join(' ');
    const known = this.ahead?.name === nameOf(uids) ? this.ahead.items : undefined;
    this.ahead = undefined;
    const items = await (known ?? ask(uids));
    if (next.length > 0) {
      this.ahead = { name: nameOf(next), items: ask(next) };
      // Whoever asks for them hears of their failure.
      this.ahead.items.catch(() => undefined);
    }
    return items;
  }

  /** Until then the folder has to stay open. */
  async whenHere(): Promise<void> {
    await this.ahead?.items.catch(() => undefined);
  }
}
