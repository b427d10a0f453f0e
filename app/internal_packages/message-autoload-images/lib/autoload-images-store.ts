import { CategoryStore, MessageBodyProcessor, type Message } from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import { AllowedMessages } from './allowed-messages';
import { areSendersStored, mailboxOf, storeSender, storedSenders } from './allowed-senders';
import { permanentlyEnableImages, temporarilyEnableImages } from './autoload-images-actions';
import {
  hasRemoteContent,
  linkTagRegexp,
  remoteAddressRegexp,
  type Blocking,
} from './remote-content';

const LOADS_FOR_ALL = 'core.reading.autoloadImages';
/** Thousands of pictures would hold the window up just because somebody has sent them. */
const MOST_UNASKED = 200;

/**
 * Whose pictures may load. Whoever sends one learns when and where it is looked at, so nothing loads
 * until the person says so.
 */
class AutoloadImagesStoreClass extends QuenbyStore {
  private readonly senders = new Set<string>();
  private readonly messages = new AllowedMessages(() => this.showAnew());

  constructor() {
    super();
    this.listenTo(temporarilyEnableImages, this.allowMessage);
    this.listenTo(permanentlyEnableImages, this.allowSender);
    AppEnv.config.onDidChange(LOADS_FOR_ALL, () => this.showAnew());
    AppEnv.onBeforeUnload(areSendersStored);
    void this.load();
  }

  shouldBlockImagesIn(message: Message): boolean {
    const { body, plaintext } = message;
    if (plaintext || this.mayLoadPicturesOf(message)) return false;
    return hasRemoteContent(body ?? '', this.blockingFor(message));
  }

  /** Pictures that came inside the mail ask nobody's server. Spam may still show what nobody wants to see. */
  blockingFor({ folder, files }: Message): Blocking {
    return { sparesOwnPictures: folder?.role !== 'spam' && files.length <= MOST_UNASKED };
  }

  mayLoadPicturesOf(message: Message): boolean {
    const { id, accountId, folder } = message;
    const spam = CategoryStore.getSpamCategory(accountId);
    const isInSpam = spam !== null && folder?.id === spam.id;
    if (AppEnv.config.get(LOADS_FOR_ALL) && !isInSpam) return true;
    if (this.senders.has(mailboxOf(message.fromContact().email) ?? '')) return true;
    return this.messages.has(id);
  }

  getImagesRegexp(): RegExp {
    return remoteAddressRegexp();
  }

  getLinkTagRegexp(): RegExp {
    return linkTagRegexp();
  }

  private allowMessage({ id }: Message): void {
    this.messages.add(id);
    this.showAnew();
  }

  private allowSender(message: Message): void {
    const mailbox = mailboxOf(message.fromContact().email);
    if (!mailbox) {
      this.allowMessage(message);
      return;
    }
    this.senders.add(mailbox);
    this.showAnew();
    void storeSender(mailbox);
  }

  private async load(): Promise<void> {
    const stored = await storedSenders();
    if (stored.length === 0) return;
    for (const mailbox of stored) this.senders.add(mailbox);
    this.showAnew();
  }

  /** Messages that are open already, and the bars above them. */
  private showAnew(): void {
    MessageBodyProcessor.resetCache();
    this.trigger();
  }
}

export const AutoloadImagesStore = new AutoloadImagesStoreClass();
