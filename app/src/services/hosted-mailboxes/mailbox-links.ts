/** Where the settings keep which mailbox of the hosted service an account stands for. */
const LINKS_KEY = 'kestova.mailboxes';

/** The service's id of each mailbox, by the id of its account here. */
export type MailboxLinks = Readonly<Record<string, string>>;

export function links(): MailboxLinks {
  const stored: unknown = AppEnv.config.get(LINKS_KEY);
  const isRecord = typeof stored === 'object' && stored !== null && !Array.isArray(stored);
  return isRecord ? (stored as MailboxLinks) : {};
}

export function markLinked(localId: string, serverId: string): void {
  AppEnv.config.set(LINKS_KEY, { ...links(), [localId]: serverId });
}

/** Forgets the links of all accounts but these. */
export function keepLinksOf(localIds: readonly string[]): void {
  const kept = Object.entries(links()).filter(([localId]) => localIds.includes(localId));
  AppEnv.config.set(LINKS_KEY, Object.fromEntries(kept));
}
