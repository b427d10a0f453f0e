import {
  Actions,
  FocusedPerspectiveStore,
  FolderSyncProgressStore,
  WorkspaceStore,
  localized,
} from 'quenby-exports';
import {
  EmptyListState,
  FluxContainer,
  FocusContainer,
  MultiselectList,
  SyncingListState,
  selectAll,
} from 'quenby-component-kit';
import { Component, createRef, useEffect, useState } from 'react';
import { columnLimits, currentNarrowRows, narrowStyleWidth, wideRowHeight } from './list-layout';
import { Narrow } from './narrow-columns';
import { markAllAsRead } from './mark-all-as-read';
import { rowProperties } from './row-properties';
import { threadAriaLabel } from './thread-aria-label';
import { ThreadExpansion } from './thread-expansion';
import { accountIdsOf, dragThreads } from './thread-drag';
import { ThreadListContextMenu } from './thread-list-context-menu';
import { conversationOf, isClosedGroup, type ThreadListItem } from './thread-list-item';
import { ThreadListScrollTooltip } from './thread-list-scroll-tooltip';
import { ThreadListStore } from './thread-list-store';
import { Wide } from './wide-columns';

interface ThreadListState {
  readonly style: 'unknown' | 'narrow' | 'wide';
  readonly syncing: boolean;
}

/** The conversations of the mailbox that the window shows. */
export class ThreadList extends Component<object, ThreadListState> {
  static readonly displayName = 'ThreadList';
  static readonly containerStyles = columnLimits();

  override state: ThreadListState = { style: 'unknown', syncing: false };
  private readonly list = createRef<MultiselectList<ThreadListItem>>();
  private stopFollowing: (() => void) | undefined;

  override componentDidMount() {
    const stopListening = FolderSyncProgressStore.listen(() => this.followSync());
    window.addEventListener('resize', this.measure, true);
    const element = this.list.current!.rootElement!;
    element.addEventListener('contextmenu', this.showContextMenu);
    // From the list alone: in an open message the key belongs to what has the focus there.
    const enter = AppEnv.commands.add(element, 'core:focus-item', goToConversation);
    const leave = AppEnv.commands.add(document.body, 'core:pop-sheet', event => {
      if (!comesFromBeside(event)) return;
      // The next press leads out of a search.
      event.stopPropagation();
      element.querySelector<HTMLElement>('[role=listbox]')?.focus({ preventScroll: true });
    });
    nameSwipes(element);
    this.stopFollowing = () => {
      stopListening();
      enter.dispose();
      leave.dispose();
      window.removeEventListener('resize', this.measure, true);
      element.removeEventListener('contextmenu', this.showContextMenu);
    };
    this.measure();
  }

  override shouldComponentUpdate(_props: object, { style, syncing }: ThreadListState) {
    return style !== this.state.style || syncing !== this.state.syncing;
  }

  override componentWillUnmount() {
    this.stopFollowing?.();
  }

  override render() {
    const { style, syncing } = this.state;
    const narrow = currentNarrowRows();
    const rows =
      style === 'wide'
        ? { columns: Wide, itemHeight: wideRowHeight() }
        : {
            columns: Narrow,
            itemHeight: narrow.layout.base,
            itemHeightProvider: narrow.heightOf,
          };
    return (
      <FluxContainer stores={STORES} getStateFromStores={stateOfList}>
        <FocusContainer collection="thread">
          <MultiselectList<ThreadListItem>
            ref={this.list}
            {...rows}
            className={`thread-list thread-list-${style}`}
            itemPropsProvider={rowProperties}
            scrollTooltipComponent={ThreadListScrollTooltip}
            EmptyComponent={EmptyListState}
            keymapHandlers={this.commands}
            ariaLabelForItem={threadAriaLabel}
            onDoubleClick={openInWindow}
            onDragItems={dragThreads}
            draggable
            footer={syncing && <SyncingFooter />}
          />
        </FocusContainer>
      </FluxContainer>
    );
  }

  /** Many columns of a window can change; only its own width tells how many cells there is room for. */
  private readonly measure = () => {
    const width = this.list.current!.rootElement!.offsetWidth;
    const style = width < narrowStyleWidth() ? 'narrow' : 'wide';
    ThreadExpansion.showHeadings(style === 'narrow');
    this.setState({ style });
  };

  private followSync() {
    this.setState({ syncing: FocusedPerspectiveStore.current().hasSyncingCategories() });
  }

  private readonly showContextMenu = (event: MouseEvent) => {
    const items = this.list.current!.itemsForMouseEvent(event);
    event.preventDefault();
    if (items.length === 0) return;
    const threadIds = items.map(({ id }) => id);
    const menu = new ThreadListContextMenu({ threadIds, accountIds: accountIdsOf(items) });
    void menu.displayMenu();
  };

  private readonly commands = {
    'thread-list:select-read': () => this.select({ unread: false }),
    'thread-list:select-unread': () => this.select({ unread: true }),
    'thread-list:select-starred': () => this.select({ starred: true }),
    'thread-list:select-unstarred': () => this.select({ starred: false }),
    'thread-list:mark-all-as-read': markAllAsRead,
  };

  private select(where: Partial<Pick<ThreadListItem, 'unread' | 'starred'>>) {
    // Nobody would see what is selected below an open message, and the next key could delete it.
    if (!WorkspaceStore.topSheet()?.root) return;
    void selectAll(ThreadListStore.dataSource(), {
      where,
      select: items => this.list.current?.handler().onSelect(items),
    });
  }
}

const STORES = [ThreadListStore, FocusedPerspectiveStore];

const stateOfList = () => ({
  dataSource: ThreadListStore.dataSource(),
  ariaLabel: FocusedPerspectiveStore.current().name ?? localized('Threads'),
});

/** The style sheet writes them on what a swiped row uncovers. */
function nameSwipes({ style }: HTMLElement) {
  const names = {
    archive: localized('Archive'),
    trash: localized('Trash'),
    snooze: localized('Snooze'),
  };
  for (const [action, name] of Object.entries(names)) {
    style.setProperty(`--label-of-${action}`, JSON.stringify(name));
    style.setProperty(`--length-of-${action}`, `${name.length}ch`);
  }
}

function openInWindow(item: ThreadListItem) {
  if (!isClosedGroup(item)) Actions.popoutThread(conversationOf(item));
}

/** Beside the list it is open already, but the keyboard and screen readers are still at its row. */
function goToConversation() {
  if (WorkspaceStore.layoutMode() === 'list') return;
  document.querySelector<HTMLElement>('.message-subject')?.focus({ preventScroll: true });
}

/** Where it covers the list, it closes, and the list has the keyboard again. */
const comesFromBeside = ({ target }: Event) =>
  WorkspaceStore.layoutMode() !== 'list' &&
  (target as Element).closest('.message-list-region') !== null;

/** An empty list says by itself that mail is still coming. */
function SyncingFooter() {
  const [hasRows, setHasRows] = useState(false);
  useEffect(() => {
    const changes = ThreadListStore.selectionObservable();
    const subscription = changes.subscribe(() =>
      setHasRows(ThreadListStore.dataSource().count() > 0),
    );
    return () => subscription.unsubscribe();
  }, []);
  return hasRows ? <SyncingListState /> : null;
}
