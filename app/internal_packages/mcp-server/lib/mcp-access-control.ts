import { AccountStore, DatabaseStore, Thread, type Message } from 'quenby-exports';
import { getMcpConfig, type AccountAccess } from './mcp-settings';

/** What a tool does to the mail. */
export type AccessCategory = 'read' | 'write' | 'send';

const PERMITTED: Readonly<Record<string, readonly AccessCategory[]>> = {
  'read-write': ['read', 'write'],
  'read-write-send': ['read', 'write', 'send'],
};

const OPEN: AccountAccess = { enabled: true };

// These say what stands against it, in words for the assistant; null when nothing does.

export function checkAccessLevel(category: AccessCategory): string | null {
  const { accessLevel } = getMcpConfig();
  const permitted = Object.hasOwn(PERMITTED, accessLevel) ? PERMITTED[accessLevel]! : ['read'];
  if (permitted.includes(category)) return null;
  const required = category === 'send' ? 'read-write-send' : 'read-write';
  return `Access denied: '${category}' operations require access level '${required}', but current level is '${accessLevel}'.`;
}

export function checkAccountAccess(accountId: string): string | null {
  if (isAccountAllowed(accountId)) return null;
  return `Access denied: account '${accountId}' is not enabled for MCP access.`;
}

export function checkFolderAccess(accountId: string, folderId: string): string | null {
  const denial = checkAccountAccess(accountId);
  if (denial || isFolderAllowed(accountId, folderId)) return denial;
  return `Access denied: folder '${folderId}' is excluded from MCP access.`;
}

export function assertThreadsAllowed(threads: readonly Thread[]): string | null {
  const closed = threads.find(thread => !isThreadAllowed(thread));
  if (!closed) return null;
  return `Access denied: thread '${closed.id}' is not accessible (its account or folder is excluded from MCP access).`;
}

// These only say whether. What is not allowed looks as if it did not exist.

export function isAccountAllowed(accountId: string): boolean {
  return accessTo(accountId).enabled === true;
}

/** Labels too. */
export function isFolderAllowed(accountId: string, folderId: string): boolean {
  return isAccountAllowed(accountId) && !excludedIn(accountId).has(folderId);
}

export function isThreadAllowed({ accountId, categories }: Thread): boolean {
  if (!isAccountAllowed(accountId)) return false;
  const excluded = excludedIn(accountId);
  if (excluded.size === 0) return true;
  // While its messages are on their way to another folder it lies in none, and may come from a closed one.
  return categories.length > 0 && !categories.some(({ id }) => excluded.has(id));
}

export function isMessageAllowed({ accountId, folder }: Message): boolean {
  return isAccountAllowed(accountId) && !(folder && excludedIn(accountId).has(folder.id));
}

/** In the given order. */
export function getAllowedAccountIds(accountIds: readonly string[]): readonly string[] {
  return accountIds.filter(isAccountAllowed);
}

/**
 * The messages that may be seen, which are none of a closed conversation: answers to mail in a closed
 * folder lie elsewhere and quote it, and of labels only conversations know.
 */
export async function allowedMessages(messages: readonly Message[]): Promise<readonly Message[]> {
  const allowed = messages.filter(isMessageAllowed);
  const doubtful = allowed.filter(({ accountId }) => excludedIn(accountId).size > 0);
  const threadIds = [...new Set(doubtful.map(({ threadId }) => threadId))].filter(Boolean);
  if (threadIds.length === 0) return allowed;
  const threads = await DatabaseStore.findAll<Thread>(Thread, { id: threadIds }).background();
  const closedIds = new Set(threads.filter(each => !isThreadAllowed(each)).map(({ id }) => id));
  return allowed.filter(({ threadId }) => !closedIds.has(threadId));
}

/** The ids of all accounts that a search without an account goes through. */
export function idsOfAllowedAccounts(): readonly string[] {
  return getAllowedAccountIds(AccountStore.accounts().map(({ id }) => id));
}

function accessTo(accountId: string): AccountAccess {
  const { enabledAccounts } = getMcpConfig();
  if (Object.keys(enabledAccounts).length === 0) return OPEN;
  return Object.hasOwn(enabledAccounts, accountId) ? (enabledAccounts[accountId] ?? {}) : {};
}

function excludedIn(accountId: string): ReadonlySet<string> {
  return new Set(accessTo(accountId).excludedFolderIds);
}
