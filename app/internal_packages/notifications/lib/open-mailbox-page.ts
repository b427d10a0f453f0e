import { KestovaMailboxes, Platform, portalMailboxURL, type Account } from 'quenby-exports';

/** The page at the hosted service that looks after the mailbox's password and certificate. */
export function openMailboxPage({ id }: Account): void {
  // A desktop can know it by another id.
  const mailboxId = KestovaMailboxes.links()[id] ?? id;
  void Platform.shellBridge.openExternal(portalMailboxURL(mailboxId));
}
