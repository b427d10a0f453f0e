import {
  Actions,
  FocusedContentStore,
  FocusedPerspectiveStore,
  ThreadCountsStore,
  WorkspaceStore,
  type MailboxPerspective,
  type QueryResultSet,
} from 'quenby-exports';
import { ListTabular } from 'quenby-component-kit';
import { fromListSelection } from 'quenby-observables';
import { QuenbyStore } from 'quenby-store';
import type { Observable } from 'rxjs';
import { deselectMoved } from './deselect-moved';
import { replacementFor, hasLeft } from './focus-repair';
import { isLeftUnread } from './left-unread';
import { ThreadExpansion } from './thread-expansion';
import { ThreadListDataSource } from './thread-list-data-source';
import type { ThreadListItem } from './thread-list-item';

type Source = InstanceType<typeof ListTabular.DataSource<ThreadListItem>>;

interface RowsChange {
  readonly previous?: QueryResultSet<ThreadListItem> | null;
  readonly next?: QueryResultSet<ThreadListItem>;
}

/** A mailbox in which somebody was reading when they began to search. */
interface LeftList {
  readonly mailbox: MailboxPerspective;
  readonly source: Source;
  readonly cursor: ThreadListItem | null | undefined;
}

/** The rows of the mailbox that the window shows, and what is selected of them. */
class ThreadRows extends QuenbyStore<[ThreadRows]> {
  private source: Source = new ListTabular.DataSource.Empty();
  private stopListening: (() => void) | undefined;
  /** It has left the list while the person was writing in it, and stays until they open another one. */
  private keptOpenId: string | undefined;
  private mailbox = FocusedPerspectiveStore.current();
  private leftForSearch: LeftList | undefined;

  constructor() {
    super();
    this.listenTo(FocusedPerspectiveStore, ({ isSameList }) => {
      const returned = this.followSearch();
      this.createListDataSource(returned?.source.place);
      if (!isSameList) closeConversation(returned?.cursor);
    });
    this.listenTo(Actions.queueTasks, tasks => deselectMoved(this.source.selection, tasks));
    AppEnv.config.onDidChange('core.lastUsedOrder', () => {
      this.createListDataSource();
      closeConversation();
    });
    this.createListDataSource();
  }

  dataSource(): Source {
    return this.source;
  }

  /** The selected rows, also of later mailboxes. */
  selectionObservable(): Observable<ThreadListItem[]> {
    return fromListSelection(this) as Observable<ThreadListItem[]>;
  }

  /** Returns the list in which the person goes on when a search is over. */
  private followSearch(): LeftList | undefined {
    const former = this.mailbox;
    const mailbox = (this.mailbox = FocusedPerspectiveStore.current());
    if (mailbox.sourcePerspective) {
      const cursor = FocusedContentStore.keyboardCursor('thread');
      // One search can follow the other.
      if (!former.sourcePerspective) {
        this.leftForSearch = { mailbox: former, source: this.source, cursor };
      }
      return undefined;
    }
    const left = this.leftForSearch;
    this.leftForSearch = undefined;
    return left?.mailbox.isEqual(mailbox) ? left : undefined;
  }

  /** @param place where the list begins, if not at its top */
  createListDataSource(place?: Source['place']): void {
    this.stopListening?.();
    this.stopListening = undefined;
    this.source.cleanup();
    const perspective = FocusedPerspectiveStore.current();
    ThreadExpansion.showMailbox(perspective);
    const threads = perspective.threads();
    if (threads) {
      this.source = new ThreadListDataSource(
        threads,
        () => threads.totalCount() ?? totalCountOf(perspective),
        () => perspective.categoriesInView(),
      );
      this.stopListening = this.source.listen(this.repairFocus);
    } else {
      this.source = new ListTabular.DataSource.Empty();
    }
    if (place) this.source.place = place;
    this.trigger(this);
  }

  /** When the open conversation has left the list, the person goes on with the one in its place. */
  private readonly repairFocus = ({ previous, next }: RowsChange = {}) => {
    if (!previous || !next) return;
    const collection = 'thread';
    const focused = FocusedContentStore.focused(collection);
    const cursor = FocusedContentStore.keyboardCursor(collection);
    // A conversation that lies over the list stays open, whatever becomes of it, or is just closing.
    const isBesideList = WorkspaceStore.layoutMode() !== 'list';
    if (isBesideList && focused) {
      const isGone = hasLeft(focused, previous, next);
      // A colleague or an assistant has moved it. The next words would be shortcuts, and archive the others.
      if (!isGone) this.keptOpenId = undefined;
      else if (isWriting()) this.keptOpenId = focused.id;
      if (isGone && focused.id !== this.keptOpenId) {
        const item = replacementFor(previous.offsetOfId(focused.id), next, isLeftUnread);
        Actions.setFocus({ collection, item });
      }
    }
    if (isBesideList && !focused) this.openLastSelected();
    if (cursor && hasLeft(cursor, previous, next)) {
      const item = replacementFor(previous.offsetOfId(cursor.id), next, isLeftUnread);
      Actions.setCursorPosition({ collection, item });
    }
  };

  /** When the others have left the list, one conversation is shown, as if the person had chosen only that. */
  private openLastSelected() {
    const { selection } = this.source;
    const [item, ...others] = selection.items();
    // One that is not a row any more is leaving as well, and the selection just has not heard of it yet.
    if (!item || others.length > 0 || this.source.indexOfId(item.id) === -1) return;
    Actions.setFocus({ collection: 'thread', item });
    selection.clear();
  }
}

export const ThreadListStore = new ThreadRows();

/** Whoever removes the conversation themselves has left the draft for a button. */
function isWriting(): boolean {
  return Boolean(document.activeElement?.closest('.composer-outer-wrap'));
}

/** @param cursor where the keys go on, in a list without a pane beside it */
function closeConversation(cursor?: ThreadListItem | null): void {
  Actions.setFocus({ collection: 'thread', item: null });
  // Otherwise it would be opened, and count as read, on the way back from a list without a pane beside it.
  const item = (WorkspaceStore.layoutMode() === 'list' && cursor) || null;
  Actions.setCursorPosition({ collection: 'thread', item });
}

/** Only known for whole folders. A conversation can lie in several folders of the same account. */
function totalCountOf(perspective: MailboxPerspective): number | undefined {
  const categories = perspective.categories();
  const isCounted =
    !perspective.unread &&
    categories.length > 0 &&
    categories.length === perspective.accountIds.length;
  if (!isCounted) return undefined;
  const counts = categories.map(({ id }) => ThreadCountsStore.totalCountForCategoryId(id) ?? 0);
  return counts.reduce((sum, count) => sum + count, 0);
}
