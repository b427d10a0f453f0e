import { hub } from '../../global/hub';
import { Matcher } from '../attributes/matcher';
import { MutableQuerySubscription } from './mutable-query-subscription';
import type { ModelQuery } from './query';
import type { QueryResultSet } from './query-result-set';
import { Thread } from './thread';

/**
 * The unread threads of some folders. Those that the user has just read stay, or each would vanish
 * while it is being read.
 */
export class UnreadQuerySubscription extends MutableQuerySubscription<
  Thread,
  QueryResultSet<Thread>
> {
  private readonly _categoryIds: readonly string[];
  private readonly _unlisten: () => void;

  constructor(categoryIds: readonly string[]) {
    super(buildQuery(categoryIds), { emitResultSet: true });
    this._categoryIds = categoryIds;
    this._unlisten = hub().RecentlyReadStore.listen(this.onRecentlyReadChanged);
  }

  override onLastCallbackRemoved(): void {
    this._unlisten();
  }

  /** Reads nothing: the new condition counts from the next change on. */
  private readonly onRecentlyReadChanged = () => {
    const { limit, offset } = this._query!.range();
    this._query = buildQuery(this._categoryIds).limit(limit).offset(offset).finalize();
  };
}

function buildQuery(categoryIds: readonly string[]): ModelQuery<Thread> {
  const { categories, id, inAllMail, unread } = Thread.attributes;
  const isUnread = new Matcher.And([
    categories.containsAny(categoryIds),
    unread.equal(true),
    inAllMail.equal(true),
  ]);
  const { DatabaseStore, RecentlyReadStore } = hub();
  const recentlyRead = RecentlyReadStore.ids;
  return DatabaseStore.findAll(Thread)
    .where(recentlyRead.length > 0 ? new Matcher.Or([isUnread, id.in(recentlyRead)]) : isUnread)
    .limit(0);
}
