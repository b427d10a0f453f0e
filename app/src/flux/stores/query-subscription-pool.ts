import { Actions } from '../actions';
import { SubscriptionPool } from '../models/query-subscription-pool';
import type { Task } from '../tasks/task';
import { AccountStore } from './account-store';
import { DatabaseStore } from './database-store';

/** A list that let go of mail which stays where it is would not get it back. */
const isTaken = (task: Task) => !AccountStore.isOutOfService(task.accountId);

/** The one pool of the window. */
export const QuerySubscriptionPool = new SubscriptionPool({
  database: DatabaseStore,
  queueTask: {
    listen: callback => Actions.queueTask.listen(task => isTaken(task) && callback(task)),
  },
  queueTasks: {
    listen: callback => Actions.queueTasks.listen(tasks => callback(tasks?.filter(isTaken))),
  },
  inDevMode: () => AppEnv.inDevMode(),
});

Actions.readMailAgain.listen(() => QuerySubscriptionPool.readAgain());
// A spare window hears nothing of what happens before it gets a purpose.
if (AppEnv.isEmptyWindow()) AppEnv.onWindowPropsReceived(() => QuerySubscriptionPool.readAgain());
