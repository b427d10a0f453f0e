import { QuenbyStore } from '../../global/quenby-store';
import { Message } from '../models/message';
import { DatabaseStore } from './database-store';

/** Knows whose pictures the person lets load, and tells when that changes. */
export interface PicturePermissions {
  mayLoadPicturesOf(message: Message): boolean;
  listen(callback: () => void): () => void;
}

/**
 * Whether the pictures that a draft quotes load while it is written. They do when the message itself
 * may show them: else its sender would learn from an answer what reading has not told.
 */
class QuotedPicturesStoreClass extends QuenbyStore {
  /** The feature that asks the person brings them. Until then, and without it, nothing loads. */
  private permissions: PicturePermissions | null = null;
  private stopListening: (() => void) | undefined;

  setPermissions(permissions: PicturePermissions | null): void {
    this.stopListening?.();
    this.permissions = permissions;
    this.stopListening = permissions?.listen(() => this.trigger());
    this.trigger();
  }

  async mayLoadIn(draft: Message): Promise<boolean> {
    // It is told by the window that has opened it, where the person may have allowed this one message.
    if (AppEnv.isComposerWindow()) return AppEnv.getWindowProps().showsQuotedPictures === true;
    const { accountId, replyToHeaderMessageId, forwardedHeaderMessageId } = draft;
    const headerMessageId = replyToHeaderMessageId ?? forwardedHeaderMessageId;
    // There may be copies in other folders, and the person has seen only one of them.
    const copies = headerMessageId
      ? await DatabaseStore.findAll(Message, { accountId, headerMessageId })
      : [];
    // Begun on another device, it doesn't tell what it quotes.
    const shown = copies.length > 0 ? copies : [draft];
    return shown.some(message => this.permissions?.mayLoadPicturesOf(message));
  }

  /** Tells it soon, and again after every change. Returns what ends that. */
  follow(draft: Message, tell: (mayLoad: boolean) => void): () => void {
    let isFollowed = true;
    const ask = async () => {
      const mayLoad = await this.mayLoadIn(draft);
      if (isFollowed) tell(mayLoad);
    };
    void ask();
    const stopListening = this.listen(() => void ask());
    return () => {
      isFollowed = false;
      stopListening();
    };
  }
}

export const QuotedPicturesStore = new QuotedPicturesStoreClass();
