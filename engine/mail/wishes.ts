/** How a message is to be, as far as the server does not know it yet. */
export interface Wish {
  readonly folderId?: string;
  /**
   * Where folders are labels: the one that goes for the new one. null when the message only gets one more. Nothing when
   * it was noted before anybody knew of the labels.
   */
  readonly leaves?: string | null;
  /** Where folders are labels: others that it gets back with the new one. */
  readonly alsoIn?: readonly string[];
  readonly unread?: boolean;
  readonly starred?: boolean;
}

/**
 * What unfinished tasks want of messages. The database shows these states at once; what the server
 * says of the same fields meanwhile is older news, and must not make a message jump back.
 */
export class Wishes {
  private readonly byTask = new Map<string, ReadonlyMap<string, Wish>>();

  /** `wishes`: by message id. Later tasks win over earlier ones. */
  add(taskId: string, wishes: ReadonlyMap<string, Wish>): void {
    this.byTask.set(taskId, wishes);
  }

  drop(taskId: string): void {
    this.byTask.delete(taskId);
  }

  /** Two rows have turned out to be one message. What was asked of the one that stays counts more. */
  passOn(fromId: string, toId: string): void {
    for (const [taskId, wishes] of this.byTask) {
      const wish = wishes.get(fromId);
      if (!wish) continue;
      const others = [...wishes].filter(([id]) => id !== fromId);
      this.byTask.set(taskId, new Map([[toId, wish], ...others]));
    }
  }

  /** The messages that are on their way, each with the id of its new folder. */
  moves(): (readonly [messageId: string, folderId: string])[] {
    const ids = new Set([...this.byTask.values()].flatMap(wishes => [...wishes.keys()]));
    return [...ids].flatMap(id => {
      const { folderId } = this.of(id);
      return folderId === undefined ? [] : [[id, folderId] as const];
    });
  }

  /** What unfinished tasks are to do with the message's folders, one after the other. */
  movesOf(messageId: string): (Wish & { readonly folderId: string })[] {
    return [...this.byTask.values()].flatMap(wanted => {
      const wish = wanted.get(messageId);
      return wish?.folderId === undefined ? [] : [{ ...wish, folderId: wish.folderId }];
    });
  }

  folderIdsOf(messageId: string): string[] {
    return this.movesOf(messageId).map(({ folderId }) => folderId);
  }

  of(messageId: string): Wish {
    let wish: Wish = {};
    for (const wishes of this.byTask.values()) wish = { ...wish, ...wishes.get(messageId) };
    return wish;
  }
}
