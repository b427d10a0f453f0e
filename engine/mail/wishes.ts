/** How a message is to be, as far as the server does not know it yet. */
export interface Wish {
  readonly folderId?: string;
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

  /** The messages that are on their way, each with the id of its new folder. */
  moves(): (readonly [messageId: string, folderId: string])[] {
    const ids = new Set([...this.byTask.values()].flatMap(wishes => [...wishes.keys()]));
    return [...ids].flatMap(id => {
      const { folderId } = this.of(id);
      return folderId === undefined ? [] : [[id, folderId] as const];
    });
  }

  /** Where unfinished tasks are to bring the message, one after the other. */
  folderIdsOf(messageId: string): string[] {
    const wishes = [...this.byTask.values()].map(wanted => wanted.get(messageId)?.folderId);
    return wishes.filter(folderId => folderId !== undefined);
  }

  of(messageId: string): Wish {
    let wish: Wish = {};
    for (const wishes of this.byTask.values()) wish = { ...wish, ...wishes.get(messageId) };
    return wish;
  }
}
