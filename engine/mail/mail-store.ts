import type { Account } from '../account';
import type { MailDatabase } from '../database/mail-database';
import { inSmallSteps } from '../database/small-steps';
import type { Delta, DeltaPrinter } from '../deltas';
import type { StoredMetadata } from '../metadata/stored-metadata';
import type { MessageJSON, ThreadJSON } from '../model-json';
import { MailChange } from './mail-change';
import { MailReader } from './mail-reader';

/**
 * The one way to change this account's mail: a transaction, and after its commit the lines that
 * tell the client. "now" is for what somebody waits for, "soon" for what comes in by the thousand.
 */
export class MailStore extends MailReader {
  /** Called when there is something that the search does not know yet. */
  onSearchOutdated: () => void = () => undefined;

  constructor(
    database: MailDatabase,
    account: Account,
    metadata: StoredMetadata,
    private readonly printer: DeltaPrinter,
  ) {
    super(database, account, metadata);
  }

  change<T>(tell: 'now' | 'soon', work: (change: MailChange) => T, isUrgent = true): T {
    const change = new MailChange(this.database, this.account, this.metadata, this.recent);
    let deltas: readonly Delta[] = [];
    let result: T;
    try {
      result = this.database.write(() => {
        const outcome = work(change);
        deltas = change.finish();
        return outcome;
      }, isUrgent);
    } catch (error) {
      this.recent.clear();
      change.undone();
      throw error;
    }
    this.printer[tell](deltas);
    if (change.outdatesSearch) this.onSearchOutdated();
    return result;
  }

  /** Changes much that nobody waits for, item by item and after everybody else. */
  async changeSlowly<Item>(
    items: readonly Item[],
    work: (change: MailChange, item: Item) => void,
  ): Promise<void> {
    await inSmallSteps(items, next => {
      const step = (change: MailChange) => {
        for (let item = next(); item !== undefined; item = next()) work(change, item);
      };
      this.change('soon', step, false);
    });
  }

  /** Somebody is waiting for what was told as "soon". */
  tellWaiting(): void {
    this.printer.flush();
  }

  /** For work that nobody waits for: resolves once the client keeps up with what it is told. */
  whenRead(): Promise<void> {
    return this.printer.whenRead();
  }

  /** Moments have passed that packages have set on these objects. */
  tellExpired(
    modelClass: 'Message' | 'Thread',
    modelJSONs: readonly (MessageJSON | ThreadJSON)[],
  ): void {
    // What waits to be told of the same objects is news of another kind, and must not get lost.
    this.printer.flush();
    this.printer.now([{ type: 'metadata-expiration', modelClass, modelJSONs }]);
  }
}
