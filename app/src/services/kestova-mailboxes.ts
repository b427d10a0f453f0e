/** What the hub offers as `KestovaMailboxes`: the hosted service's mailboxes as accounts of this computer. */
export * from './hosted-mailboxes/hosted-account';
export * from './hosted-mailboxes/is-kestova-hosted';
export * from './hosted-mailboxes/lost-session-store';
export * from './hosted-mailboxes/mailbox-links';
export * from './hosted-mailboxes/mailbox-lists';
export * from './hosted-mailboxes/mailbox-sync';
export * from './hosted-mailboxes/sync-plan';
