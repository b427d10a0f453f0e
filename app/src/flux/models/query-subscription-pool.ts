import type { Announcement } from '../announcement';
import type { Model } from './model';
import { threadIdsLeavingList } from './optimistic-removal';
import type { ModelQuery } from './query';
import { QuerySubscription, type ChangeRecord } from './query-subscription';

type Subscription = QuerySubscription<any, any>;

/** What a pool hears of: changes of the database, and tasks as they are queued. */
export interface PoolSources {
  readonly database: { listen(callback: (record: ChangeRecord) => void): () => void };
  readonly queueTask: Pick<Announcement<[task: Model]>, 'listen'>;
  readonly queueTasks: Pick<Announcement<[tasks: readonly Model[]]>, 'listen'>;
  readonly inDevMode: () => boolean;
}

/** A callback with the lines of code that registered it, for developers. */
interface TracedCallback {
  _registrationPoint?: string;
}

const LINES_OF_REGISTRATION_POINT = 4;

/**
 * A window's live queries. Callers that ask for the same share one, and every change of the database
 * reaches all of them.
 */
export class SubscriptionPool {
  private readonly _subscriptions = new Map<string, Subscription>();
  private _cleanupChecks: string[] = [];
  private readonly inDevMode: () => boolean;

  constructor({ database, queueTask, queueTasks, inDevMode }: PoolSources) {
    this.inDevMode = inDevMode;
    database.listen(record => {
      for (const subscription of this._subscriptions.values()) {
        subscription.applyChangeRecord(record);
      }
    });
    queueTask.listen(task => this.removeOptimistically([task], 'queueTask'));
    queueTasks.listen(tasks => this.removeOptimistically(tasks ?? [], 'queueTasks'));
  }

  /** Returns what ends the subscription. */
  add<M extends Model, Result>(
    query: ModelQuery<M, Result>,
    callback: (result: Result) => void,
  ): () => void {
    if (this.inDevMode()) {
      const _registrationPoint = this._formatRegistrationPoint(new Error().stack ?? '');
      Object.assign(callback, { _registrationPoint });
    }
    const key = query.sql();
    let subscription = this._subscriptions.get(key);
    if (!subscription) {
      subscription = new QuerySubscription<M, Result>(query);
      this._subscriptions.set(key, subscription);
    }
    return this.register(key, subscription, callback);
  }

  /** For a live query that its owner pages or replaces: known by a name, not by its text. */
  addPrivateSubscription<M extends Model, Result>(
    key: string,
    subscription: QuerySubscription<M, Result>,
    callback: (result: Result) => void,
  ): () => void {
    this._subscriptions.set(key, subscription);
    return this.register(key, subscription, callback);
  }

  /** For a window that has not heard of changes for a while. */
  readAgain(): void {
    for (const subscription of this._subscriptions.values()) subscription.readAgain();
  }

  printSubscriptions(): void {
    if (!this.inDevMode()) {
      console.log('printSubscriptions is only available in developer mode.');
      return;
    }
    for (const [key, subscription] of this._subscriptions) {
      console.log(key);
      console.group();
      for (const callback of subscription.callbacks()) {
        console.log((callback as TracedCallback)._registrationPoint);
      }
      console.groupEnd();
    }
  }

  /** The code behind the observables through which callers subscribe. */
  _formatRegistrationPoint(stack: string): string {
    const lines = stack.split('\n');
    const isObservable = (line: string | undefined) => /\brxjs\b/.test(line ?? '');
    let caller = lines.findIndex(isObservable);
    if (caller === -1) return '';
    while (isObservable(lines[caller])) caller += 1;
    return lines.slice(caller, caller + LINES_OF_REGISTRATION_POINT).join('\n');
  }

  private register<Result>(
    key: string,
    subscription: QuerySubscription<any, Result>,
    callback: (result: Result) => void,
  ): () => void {
    subscription.addCallback(callback);
    return () => {
      subscription.removeCallback(callback);
      this.scheduleCleanupCheck(key);
    };
  }

  /** A moment later: views often leave a query and ask for it again in one go. */
  private scheduleCleanupCheck(key: string): void {
    if (this._cleanupChecks.length === 0) setTimeout(() => this.cleanUp(), 1);
    this._cleanupChecks.push(key);
  }

  private cleanUp(): void {
    for (const key of this._cleanupChecks) {
      if (this._subscriptions.get(key)?.callbackCount() === 0) this._subscriptions.delete(key);
    }
    this._cleanupChecks = [];
  }

  private removeOptimistically(tasks: readonly Model[], action: string): void {
    try {
      for (const task of tasks) {
        for (const subscription of this._subscriptions.values()) {
          const ids = threadIdsLeavingList(task, subscription.query());
          if (ids.length > 0) subscription.optimisticallyRemoveItemsById(ids);
        }
      }
    } catch (error) {
      // The list will follow the database all the same; the task must be queued in any case.
      console.warn(`QuerySubscriptionPool: optimistic removal failed for ${action}`, error);
    }
  }
}
