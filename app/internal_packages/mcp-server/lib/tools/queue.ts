import { AccountStore, Actions, unableToSync, type Task } from 'quenby-exports';
import { checkAccessLevel, checkAccountAccess, type AccessCategory } from '../mcp-access-control';
import { getMcpConfig } from '../mcp-settings';
import { ToolRefusal, refuseIf } from '../tool-definition';

/**
 * Hands the sync engines what an assistant wants done, all at once, so that the person can undo it at once.
 * For an account that cannot sync it fails: the assistant would otherwise take it for done.
 */
export function queue(tasks: readonly Task[], category: AccessCategory): void {
  for (const { accountId } of tasks) refuseIfTakenBack(category, accountId);
  const stuck = tasks.find(({ accountId }) =>
    AccountStore.accountForId(accountId)?.hasSyncStateError(),
  );
  if (stuck) throw unableToSync(stuck.accountId);
  if (tasks.length > 0) Actions.queueTasks(tasks);
}

/**
 * A call can take long, for a text that has to be fetched first. Whoever takes a right back meanwhile expects
 * no more changes.
 */
export function refuseIfTakenBack(category: AccessCategory, accountId: string): void {
  if (!getMcpConfig().enabled) throw new ToolRefusal('The MCP server has been turned off');
  refuseIf(checkAccessLevel(category));
  refuseIf(checkAccountAccess(accountId));
}
