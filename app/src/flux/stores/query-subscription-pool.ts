import { Actions } from '../actions';
import { SubscriptionPool } from '../models/query-subscription-pool';
import { DatabaseStore } from './database-store';

/** The one pool of the window. */
export const QuerySubscriptionPool = new SubscriptionPool({
  database: DatabaseStore,
  queueTask: Actions.queueTask,
  queueTasks: Actions.queueTasks,
  inDevMode: () => AppEnv.inDevMode(),
});

// A spare window hears nothing of what happens before it gets a purpose.
if (AppEnv.isEmptyWindow()) AppEnv.onWindowPropsReceived(() => QuerySubscriptionPool.readAgain());
