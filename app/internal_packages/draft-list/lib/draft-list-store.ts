import {
  AccountStore,
  DatabaseStore,
  FocusedPerspectiveStore,
  Message,
  MutableQuerySubscription,
  ObservableListDataSource,
  OutboxStore,
  WaitingDraftStore,
  type QueryResultSet,
} from 'quenby-exports';
import { ListTabular } from 'quenby-component-kit';
import { fromListSelection, fromNamedQuerySubscription, fromStore } from 'quenby-observables';
import { QuenbyStore } from 'quenby-store';
import { combineLatest, map, type Observable } from 'rxjs';
import { withTasks, withWaiting, type ListedDraft } from './listed-draft';
import { StillDraftsMatcher } from './still-drafts';

type Source = InstanceType<typeof ListTabular.DataSource<ListedDraft>>;
type Drafts = QueryResultSet<ListedDraft>;

/** The rows of the drafts mailbox, while the window shows that. */
class DraftListStoreClass extends QuenbyStore<[store: DraftListStoreClass]> {
  private source: Source = new ListTabular.DataSource.Empty();

  constructor() {
    super();
    this.listenTo(FocusedPerspectiveStore, this.createListDataSource);
    this.createListDataSource();
  }

  dataSource(): Source {
    return this.source;
  }

  /** The selected drafts, also of later data sources. */
  selectionObservable(): Observable<ListedDraft[]> {
    return fromListSelection(this) as Observable<ListedDraft[]>;
  }

  private createListDataSource(): void {
    this.source.cleanup();
    const perspective = FocusedPerspectiveStore.current();
    this.source = perspective.drafts
      ? sourceFor(perspective.accountIds)
      : new ListTabular.DataSource.Empty();
    this.trigger(this);
  }
}

export const DraftListStore = new DraftListStoreClass();

function sourceFor(accountIds: readonly string[]): Source {
  const { draft, body, date, accountId } = Message.attributes;
  const listed = [draft.equal(true), new StillDraftsMatcher()];
  const query = DatabaseStore.findAll<ListedDraft>(Message, listed)
    .include(body)
    .order(date.descending())
    .page(0, 1);
  if (accountIds.length < AccountStore.accounts().length) query.where([accountId.in(accountIds)]);
  const subscription = new MutableQuerySubscription<ListedDraft, Drafts>(query, {
    emitResultSet: true,
  });
  const drafts = combineLatest([
    fromNamedQuerySubscription('draft-list', subscription),
    fromStore(OutboxStore),
    fromStore(WaitingDraftStore),
  ]).pipe(
    map(([found]) =>
      withTasks(
        withWaiting(found, WaitingDraftStore.draftsIn(accountIds)),
        accountIds.flatMap(id => OutboxStore.itemsForAccount(id)),
      ),
    ),
  );
  return new ObservableListDataSource(drafts, subscription.replaceRange);
}
