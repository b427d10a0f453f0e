/*
 * Follows the conversation that MessageStore has open, ranks its people once, and looks one of
 * them up in the address book. Another thread resets the state and focuses the first in the
 * ranking; Actions.focusContact picks somebody else. Both go through a database query that stays
 * subscribed, so a later change to the record shows up by itself.
 */
import type { Subscription } from 'rxjs';
import { fromQuery } from '../../global/quenby-observables';
import { QuenbyStore } from '../../global/quenby-store';
import { debounced } from '../../utils/debounce';
import { Actions } from '../actions';
import { Contact } from '../models/contact';
import type { Thread } from '../models/thread';
import { AccountStore } from './account-store';
import { participantsByRelevance } from './contact-relevance';
import { DatabaseStore } from './database-store';
import { MessageStore } from './message-store';

const TRIGGER_AFTER_MS = 250;

/** The people of the open conversation, and the one of them that is shown beside it. */
class FocusedContactsStoreClass extends QuenbyStore {
  private thread: Thread | null = null;
  private contacts: readonly Contact[] = [];
  private focused: Contact | null = null;
  private subscription: Subscription | undefined;
  private readonly triggerSoon = debounced(TRIGGER_AFTER_MS, () => this.trigger());

  constructor() {
    super();
    this.listenTo(MessageStore, this.followThread);
    this.listenTo(Actions.focusContact, this.focus);
  }

  /** The most interesting first. Mail that arrives meanwhile does not change the order. */
  sortedContacts(): readonly Contact[] {
    return this.contacts;
  }

  focusedContact(): Contact | null {
    return this.focused;
  }

  private followThread(): void {
    const shown = MessageStore.itemsLoading() ? null : MessageStore.thread();
    // More mail in the same thread ends here, which keeps the order and the chosen person. While
    // messages load there is no thread, so the former people are cleared.
    if (shown?.id === this.thread?.id) return;
    if (this.thread) {
      this.subscription?.unsubscribe();
      this.thread = null;
      this.contacts = [];
      this.focused = null;
      this.trigger();
    }
    if (!shown) return;
    // Set before focus(), which takes the account for its query from it.
    this.thread = shown;
    const account = AccountStore.accountForId(shown.accountId);
    this.contacts = participantsByRelevance(MessageStore.items(), account?.emailAddress);
    this.focus(this.contacts[0]);
  }

  /** With all that the address book knows, but under the name that the message gives. */
  private focus(contact: Contact | undefined): void {
    // Otherwise a late answer about the former person would replace the new one.
    this.subscription?.unsubscribe();
    if (!contact?.email || !this.thread) {
      this.show(contact?.email ? contact : null);
      return;
    }
    const { email, name } = contact;
    const { accountId } = this.thread;
    // The name goes on a clone, so the stored contact keeps its own. Without a record the contact
    // from the message is shown.
    this.subscription = fromQuery(DatabaseStore.findBy(Contact, { accountId, email })).subscribe(
      stored => this.show(stored ? Object.assign(stored.clone(), { name }) : contact),
    );
  }

  private show(contact: Contact | null): void {
    this.focused = contact;
    this.triggerSoon();
  }
}

export const FocusedContactsStore = new FocusedContactsStoreClass();
