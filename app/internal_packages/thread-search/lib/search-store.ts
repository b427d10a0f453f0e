import {
  AccountStore,
  Actions,
  FocusedPerspectiveStore,
  type MailboxPerspective,
} from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';
import { filterOf } from './initial-query';
import { SearchMailboxPerspective } from './search-mailbox-perspective';

/**
 * What the person searches for. A search takes the place of the mailbox that the window shows; the one
 * before it comes back when the search is cleared.
 */
class SearchStoreClass extends QuenbyStore {
  private text = queryOf(FocusedPerspectiveStore.current());
  private searching = false;
  /** Kept while one search follows the other. */
  private perspectiveBeforeSearch: MailboxPerspective | null = null;

  constructor() {
    super();
    this.listenTo(FocusedPerspectiveStore, this.followPerspective);
    this.listenTo(Actions.searchQuerySubmitted, this.submit);
    this.listenTo(Actions.searchQueryChanged, this.change);
    this.listenTo(Actions.searchCompleted, this.complete);
  }

  query(): string {
    return this.text;
  }

  queryPopulated(): boolean {
    return this.text.trim() !== '';
  }

  /** Until the first results are there. */
  isSearching(): boolean {
    return this.searching;
  }

  private submit(wanted: string, { isFilter = false } = {}): void {
    const current = FocusedPerspectiveStore.current();
    const mailbox =
      current instanceof SearchMailboxPerspective ? current.sourcePerspective : current;
    const query = isFilter && wanted ? filterOf(mailbox) + wanted : wanted;
    this.change(query);
    if (this.queryPopulated()) {
      const search = new SearchMailboxPerspective(current, query.trim(), { isFilter });
      // Nobody searches again for what is shown already, so nobody would tell of the end.
      this.searching ||= !search.isEqual(current);
      // There may be none yet to come back to: the folders of a new account take a moment.
      if (current.accountIds.length > 0) this.perspectiveBeforeSearch ??= current;
      Actions.focusMailboxPerspective(search);
    } else if (current instanceof SearchMailboxPerspective) {
      const former = this.perspectiveBeforeSearch;
      this.perspectiveBeforeSearch = null;
      if (former) Actions.focusMailboxPerspective(former);
      else Actions.focusDefaultMailboxPerspectiveForAccounts(AccountStore.accounts());
    }
  }

  private change(query: string): void {
    this.text = query;
    this.trigger();
  }

  private complete(): void {
    this.searching = false;
    this.trigger();
  }

  private followPerspective(): void {
    const current = FocusedPerspectiveStore.current();
    if (!(current instanceof SearchMailboxPerspective)) this.searching = false;
    this.change(queryOf(current));
  }
}

function queryOf(perspective: MailboxPerspective): string {
  return perspective instanceof SearchMailboxPerspective ? perspective.searchQuery : '';
}

export const SearchStore = new SearchStoreClass();
