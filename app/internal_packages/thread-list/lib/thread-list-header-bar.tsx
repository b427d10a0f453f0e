/*
 * Draws the bar over the thread list: its title or search field, a button that selects or
 * deselects all, and three menus. The open menu is one state value, so opening one closes another,
 * and CHOICES supplies its entries at each render. Choices act through Actions, the config or the
 * list's selection and keep nothing here. A click that bubbles up to the bar closes the menu,
 * which is how a choice closes it after acting, while the header buttons hold their clicks back.
 */
import {
  Actions,
  FocusedPerspectiveStore,
  Platform,
  WorkspaceStore,
  closeByGoingBack,
  localized,
} from 'quenby-exports';
import { InjectedComponentSet, moveByArrows, selectAll, useStores } from 'quenby-component-kit';
import { useEffect, useRef, useState, type ComponentType, type ReactNode } from 'react';
import { FilterGlyph, OverflowGlyph, SelectAllGlyph, SortGlyph, type GlyphProps } from './glyphs';
import { ThreadExpansion } from './thread-expansion';
import { ThreadListStore } from './thread-list-store';
import { useSelectionCount } from './use-selection-count';

const SORT_ORDER = 'core.lastUsedOrder';
const NEWEST_FIRST = '1';

/**
 * With isCurrent left out the entry is a plain command; true or false makes it one of a radio
 * group, of which false is an unchecked member.
 */
interface Choice {
  readonly label: string;
  readonly choose: () => void;
  readonly isCurrent?: boolean;
}

type MenuName = 'filter' | 'sort' | 'overflow';

/**
 * Functions and not lists, so that labels and current marks are worked out when a menu is drawn
 * and not once when the module loads.
 */
const CHOICES: Readonly<Record<MenuName, () => readonly Choice[]>> = {
  filter: () => [
    filterChoice(localized('All'), ''),
    filterChoice(localized('Unread'), 'is:unread'),
    filterChoice(localized('Starred'), 'is:starred'),
    filterChoice(localized('With attachments'), 'has:attachment'),
  ],
  sort: () => [
    sortChoice(localized('Newest first'), NEWEST_FIRST),
    sortChoice(localized('Oldest first'), '0'),
    sortChoice(localized('Subject A-Z'), '2'),
    sortChoice(localized('Subject Z-A'), '3'),
  ],
  overflow: () => [
    {
      label: localized('Collapse all conversations'),
      choose: () => ThreadExpansion.collapseAll(),
    },
    {
      label: localized('Clear selection'),
      choose() {
        clearSelection();
        Actions.setFocus({ collection: 'thread', item: null });
      },
    },
  ],
};

function filterChoice(label: string, query: string): Choice {
  const filter = currentFilter();
  // The query need only be the end of the search: one that ends in "is:unread" marks Unread. The
  // choice without a query is current only when there is no filter at all, since every string ends
  // with the empty one.
  return {
    label,
    isCurrent: query ? filter.endsWith(query) : !filter,
    choose: () => Actions.searchQuerySubmitted(query, { isFilter: true }),
  };
}

/** It is a search within the mailbox, of which the chosen words are the last. */
function currentFilter(): string {
  const mailbox = FocusedPerspectiveStore.current();
  // Not every perspective has these fields, hence the checks with "in". An ordinary search that is
  // no filter gives an empty string here, and so marks All.
  const isFiltered = 'isFilter' in mailbox && mailbox.isFilter && 'searchQuery' in mailbox;
  return isFiltered ? String(mailbox.searchQuery) : '';
}

function sortChoice(label: string, order: string): Choice {
  return {
    label,
    isCurrent: (AppEnv.config.get(SORT_ORDER) ?? NEWEST_FIRST) === order,
    // ThreadListStore listens for this key, builds its data source anew and closes the open
    // conversation.
    choose: () => void AppEnv.config.set(SORT_ORDER, order),
  };
}

function clearSelection() {
  ThreadListStore.dataSource().selection.clear();
}

/** Names the mailbox, and changes how the list shows it. */
export function ThreadListHeaderBar() {
  const name = useStores(
    [FocusedPerspectiveStore],
    () => FocusedPerspectiveStore.current().name ?? localized('Threads'),
  );
  const selectionCount = useSelectionCount();
  // Beside a conversation the toolbar is that one's, and on telephones it has room for its buttons alone.
  const isToldByToolbar = useStores(
    [WorkspaceStore],
    () => WorkspaceStore.layoutMode() === 'list' && !WorkspaceStore.isCompactLayout(),
  );
  const [menu, setMenu] = useState<MenuName | null>(null);
  const bar = useRef<HTMLDivElement>(null);
  const choices = useRef<HTMLDivElement>(null);
  // Runs again for each change of menu: going from filter to sort first removes the listeners of
  // the former, then focuses the first choice of the new one.
  useEffect(() => {
    if (!menu) return undefined;
    // The arrow keys are for the choices now, and not for the list below.
    choices.current!.querySelector('button')!.focus();
    const closeFromOutside = ({ target }: MouseEvent) => {
      // Presses inside the bar are left to the click handlers. If the press on an open menu's
      // button closed it here, the click that follows would open it again.
      if (!bar.current!.contains(target as Node)) setMenu(null);
    };
    // In the capture phase, so the press is seen even if an element further down stops it from
    // bubbling. The removal must pass the same flag, or the listener would remain.
    window.addEventListener('mousedown', closeFromOutside, true);
    const hasClosed = closeByGoingBack(() => setMenu(null));
    return () => {
      window.removeEventListener('mousedown', closeFromOutside, true);
      hasClosed();
    };
  }, [menu]);

  // Must look at the focus before the menu goes, while the focused choice is still in the
  // document. The button is found by its data-menu attribute, which holds the same name as the
  // state. A focus elsewhere, as in the search field, is left alone.
  const closeMenu = () => {
    // The focus would be lost with the menu.
    if (choices.current?.contains(document.activeElement))
      bar.current!.querySelector<HTMLElement>(`[data-menu=${menu}]`)!.focus();
    setMenu(null);
  };
  const toggleSelection = () => {
    const source = ThreadListStore.dataSource();
    // A single selected row is enough to make the button deselect, although the selection area
    // appears only from two on.
    if (selectionCount > 0) clearSelection();
    else void selectAll(source);
  };
  // Pressing the button of the open menu closes it; pressing another goes straight to that one.
  const menuButton = (name: MenuName, label: string, Glyph: ComponentType<GlyphProps>) => (
    <HeaderButton
      menu={name}
      label={label}
      isPressed={menu === name}
      onPress={() => setMenu(menu === name ? null : name)}
    >
      <Glyph size={16} />
    </HeaderButton>
  );
  // With exactly one selected the title stays. The count is also left out where the toolbar
  // already tells it.
  const isSelecting = selectionCount > 1 && !isToldByToolbar;
  return (
    <div
      ref={bar}
      className="thread-list-header-bar"
      onClick={closeMenu}
      onKeyDown={event => event.key === 'Escape' && closeMenu()}
    >
      {/* Kept while it is hidden: a search goes on, and its words must not be lost. */}
      <div className="title-area" hidden={isSelecting}>
        {Platform.isBrowser() ? (
          <InjectedComponentSet matching={{ role: 'ThreadPaneSearch' }} direction="row" />
        ) : (
          <h2 className="title">{name}</h2>
        )}
      </div>
      {isSelecting && (
        <div className="selection-area">
          <span>{localized('%@ conversations selected', selectionCount)}</span>
          <button className="btn btn-small" onClick={clearSelection}>
            {localized('Clear')}
          </button>
        </div>
      )}
      <HeaderButton
        label={selectionCount > 0 ? localized('Deselect All') : localized('Select All')}
        isPressed={selectionCount > 0}
        onPress={toggleSelection}
      >
        <SelectAllGlyph size={16} />
      </HeaderButton>
      {menuButton('filter', localized('Filter'), FilterGlyph)}
      {menuButton('sort', localized('Sort'), SortGlyph)}
      {menuButton('overflow', localized('More Options'), OverflowGlyph)}
      {menu && (
        <div ref={choices} className="header-menu" role="menu" onKeyDown={moveByArrows}>
          {CHOICES[menu]().map(({ label, choose, isCurrent }) => (
            <button
              key={label}
              role={isCurrent === undefined ? 'menuitem' : 'menuitemradio'}
              aria-checked={isCurrent}
              className={isCurrent ? 'current' : ''}
              onClick={choose}
            >
              {label}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
ThreadListHeaderBar.displayName = 'ThreadListHeaderBar';

/**
 * The menu name is given only by buttons that open one. It ends up in data-menu, by which
 * closeMenu finds the button to focus.
 */
interface HeaderButtonProps {
  /** What it opens. */
  readonly menu?: MenuName;
  readonly label: string;
  readonly isPressed: boolean;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

function HeaderButton({ menu, label, isPressed, onPress, children }: HeaderButtonProps) {
  return (
    <button
      className="btn btn-icon"
      data-menu={menu}
      title={label}
      aria-label={label}
      aria-pressed={isPressed}
      onClick={event => {
        // The bar's own handler would otherwise run after onPress and set the menu to null, and no
        // menu would ever open.
        event.stopPropagation();
        onPress();
      }}
    >
      {children}
    </button>
  );
}
