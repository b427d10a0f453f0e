/*
 * Works out the next access map when an account or a folder is switched, without altering the
 * given one. An empty map means that all accounts are open, so both switches first write every
 * known account into it.
 */
import type { EnabledAccounts } from './mcp-settings';

// What the person's clicks make of the map. Switching one account off leaves the others on.

export function isAccessible(accounts: EnabledAccounts, accountId: string): boolean {
  return Object.keys(accounts).length === 0 || accounts[accountId]?.enabled === true;
}

export function withAccountSwitched(
  accounts: EnabledAccounts,
  accountId: string,
  allIds: readonly string[],
): EnabledAccounts {
  const filled = filledIn(accounts, allIds);
  // Asks the given map, not the filled one: in an empty map an account missing from allIds is open
  // too, and has to be switched off.
  const enabled = !isAccessible(accounts, accountId);
  return { ...filled, [accountId]: { ...filled[accountId], enabled } };
}

/** Labels are switched like folders. */
export function withFolderSwitched(
  accounts: EnabledAccounts,
  { accountId, folderId }: { readonly accountId: string; readonly folderId: string },
  allIds: readonly string[],
): EnabledAccounts {
  const filled = filledIn(accounts, allIds);
  const excluded = filled[accountId]?.excludedFolderIds ?? [];
  const excludedFolderIds = excluded.includes(folderId)
    ? excluded.filter(id => id !== folderId)
    : [...excluded, folderId];
  // An account without an entry gets one that lacks "enabled", and so stays closed.
  return { ...filled, [accountId]: { ...filled[accountId], excludedFolderIds } };
}

function filledIn(accounts: EnabledAccounts, allIds: readonly string[]): EnabledAccounts {
  if (Object.keys(accounts).length > 0) return accounts;
  return Object.fromEntries(allIds.map(id => [id, { enabled: true }]));
}
