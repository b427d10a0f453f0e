import { AccountStore, Actions, unableToSync, type Task } from 'quenby-exports';
import { getMcpConfig } from '../mcp-settings';
import { ToolRefusal } from '../tool-definition';

/**
 * Hands the sync engines what an assistant wants done, all at once, so that the person can undo it at once.
 * For an account that cannot sync it fails: the assistant would otherwise take it for done.
 */
export function queue(tasks: readonly Task[]): void {
  refuseWhenOff();
  const stuck = tasks.find(({ accountId }) =>
    AccountStore.accountForId(accountId)?.hasSyncStateError(),
  );
  if (stuck) throw unableToSync(stuck.accountId);
  if (tasks.length > 0) Actions.queueTasks(tasks);
}

/** The person may have turned the server off while a call was under way, and expects no more changes. */
export function refuseWhenOff(): void {
  if (!getMcpConfig().enabled) throw new ToolRefusal('The MCP server has been turned off');
}
