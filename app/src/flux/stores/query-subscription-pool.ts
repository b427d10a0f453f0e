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
