/** Their ids. A window that asks hears of all that the others know. */
interface Word {
  readonly ids?: readonly string[];
  readonly asks?: boolean;
}

/**
 * The single messages whose pictures may load, until the program ends. All windows share them: whoever opens a
 * message in a window of its own has allowed it already.
 */
export class AllowedMessages {
  private readonly ids = new Set<string>();
  private readonly otherWindows = new BroadcastChannel('messages-with-pictures');

  /** @param onNews called when another window has told of one */
  constructor(onNews: () => void) {
    this.otherWindows.addEventListener('message', ({ data }: MessageEvent<Word>) => {
      if (data.asks && this.ids.size > 0) this.tell({ ids: [...this.ids] });
      const news = (data.ids ?? []).filter(id => !this.ids.has(id));
      for (const id of news) this.ids.add(id);
      if (news.length > 0) onNews();
    });
    this.tell({ asks: true });
  }

  has(id: string): boolean {
    return this.ids.has(id);
  }

  add(id: string): void {
    this.ids.add(id);
    this.tell({ ids: [id] });
  }

  private tell(word: Word): void {
    this.otherWindows.postMessage(word);
  }
}
