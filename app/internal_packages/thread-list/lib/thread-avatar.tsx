import { AccountStore, FocusedPerspectiveStore, type Contact } from 'quenby-exports';
import { avatarFor } from './avatar';
import type { ThreadListItem } from './thread-list-item';

export interface InitialsAvatarProps {
  readonly name?: string;
  readonly email?: string;
  readonly photoURL?: string;
  readonly title?: string;
}

/** A person's picture, or their initials on a colour of their own. */
export function InitialsAvatar({ name, email, photoURL, title }: InitialsAvatarProps) {
  const { initials, hue } = avatarFor(name, email);
  return (
    <div className="thread-avatar-wrap" title={title}>
      {photoURL ? (
        <div className="thread-avatar">
          <img src={photoURL} alt="" />
        </div>
      ) : (
        <div className="thread-avatar" style={{ backgroundColor: `hsl(${hue}, 40%, 38%)` }}>
          {initials}
        </div>
      )}
    </div>
  );
}

export function ThreadAvatar({ thread }: { readonly thread: ThreadListItem }) {
  const contact = avatarContactForThread(thread);
  // With one account, everybody knows where the mail has come in.
  const account =
    AccountStore.accounts().length > 1 ? AccountStore.accountForId(thread.accountId) : undefined;
  return (
    <InitialsAvatar
      name={contact?.name || contact?.email}
      email={contact?.email}
      title={account?.emailAddress}
    />
  );
}

/** Who wrote last, apart from the user, whom the names leave out as well; in sent mail, whom the user wrote to. */
export function avatarContactForThread(thread: ThreadListItem): Contact | undefined {
  const participants = thread.participants ?? [];
  const isOther = (contact: Contact | undefined) => contact !== undefined && !contact.isMe();
  const senders = FocusedPerspectiveStore.current().isSent()
    ? []
    : (thread.__messages ?? []).map(({ from }) => from[0]);
  return senders.findLast(isOther) ?? participants.find(isOther) ?? participants[0];
}
