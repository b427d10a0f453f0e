import { MessageStore, type Message, type Thread } from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import { githubLinkIn } from './github-link';

const FROM_GITHUB = /@github\.com$/i;

/** Where GitHub shows what the open conversation is about. */
class GithubStore extends QuenbyStore {
  private address: string | null = null;
  /** The messages that it was looked for in. */
  private searched = '';

  follow(): void {
    this.listenTo(MessageStore, this.messagesChanged);
  }

  /** Null without an open conversation, and for all that GitHub has not sent. */
  link(): string | null {
    return this.address;
  }

  private messagesChanged(): void {
    const messages = MessageStore.items();
    const ids = messages.map(({ id }) => id).join();
    if (ids === this.searched) return;
    this.searched = ids;
    this.address = linkOf(MessageStore.thread(), messages);
    this.trigger();
  }
}

export default new GithubStore();

function linkOf(thread: Thread | null, messages: readonly Message[]): string | null {
  if (!thread?.participants?.some(({ email }) => FROM_GITHUB.test(email))) return null;
  return githubLinkIn(messages[0]?.body || messages.at(-1)?.body || '');
}
