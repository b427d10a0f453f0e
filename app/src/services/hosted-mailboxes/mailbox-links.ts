/** Where the settings keep which mailbox of the hosted service an account stands for. */
const LINKS_KEY = 'kestova.mailboxes';

/** The service's ids of mailboxes that the person does not want on this computer. */
const REMOVED_KEY = 'kestova.removedMailboxes';

/** The service's id of each mailbox, by the id of its account here. */
export type MailboxLinks = Readonly<Record<string, string>>;

export function links(): MailboxLinks {
  const stored: unknown = AppEnv.config.get(LINKS_KEY);
  const isRecord = typeof stored === 'object' && stored !== null && !Array.isArray(stored);
  return isRecord ? (stored as MailboxLinks) : {};
}

export function markLinked(localId: string, serverId: string): void {
  AppEnv.config.set(LINKS_KEY, { ...links(), [localId]: serverId });
  keepRemoved(removedMailboxes().filter(id => id !== serverId));
}

export function removedMailboxes(): readonly string[] {
  const stored: unknown = AppEnv.config.get(REMOVED_KEY);
  return Array.isArray(stored) ? stored.filter(id => typeof id === 'string') : [];
}

/** The person removes the account here. The service goes on listing its mailbox, which must not come back. */
export function noteRemoved(localId: string): void {
  const serverId = links()[localId];
  if (serverId !== undefined) keepRemoved([...removedMailboxes(), serverId]);
}

export function keepRemoved(serverIds: readonly string[]): void {
  if (serverIds.length !== removedMailboxes().length) AppEnv.config.set(REMOVED_KEY, serverIds);
}

/** Forgets the links of all accounts but these. */
export function keepLinksOf(localIds: readonly string[]): void {
  const kept = Object.entries(links()).filter(([localId]) => localIds.includes(localId));
  AppEnv.config.set(LINKS_KEY, Object.fromEntries(kept));
}
