/*
 * Draws a list of choices between optional header and footer parts, and keeps one of them
 * selected. State holds the index and key of the selection plus the list they were derived from;
 * before each draw `getDerivedStateFromProps` fits them to the current properties, so the
 * selection follows its item through a changed list. Pointer and keys both end in `select`, while
 * choosing and expanding are left to the callbacks. The selection is told to screen readers either
 * through the focused element or, if the owner passes a callback for it, through that owner.
 */
import {
  Component,
  Fragment,
  createRef,
  isValidElement,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
} from 'react';
import { DOMUtils } from '../dom-utils';
import { generateTempId } from '../flux/models/utils/temporary-ids';
import { isComposing } from '../platform/composing-keys';
import { isCommandKey } from './command-enter';
import { MenuItem, MenuNameEmailContent, type MenuItemProps } from './menu-item';

export interface MenuProps<Item = any> {
  /** Another list counts as a change, whatever is in it. */
  readonly items: readonly Item[];
  /**
   * Has to be unique and not empty: it is the React key, part of the option's id, and the way the
   * selected item is found again in a changed list.
   */
  readonly itemKey: (item: Item) => string;
  /** Without the context while drawing. A `Menu.Item` is taken as it is: so come lines and captions. */
  readonly itemContent: (item: Item, context?: any) => ReactNode;
  /**
   * Handed to `itemContent` only when the menu asks whether an item is a line.
   */
  readonly itemContext?: unknown;
  readonly itemChecked?: (item: Item) => boolean;
  readonly onSelect?: (item: Item) => void;
  readonly onEscape?: () => void;
  /** Leads from the selected item on: by Tab or the right arrow. */
  readonly onExpand?: (item: Item) => void;
  /** -1 for none. */
  readonly defaultSelectedIndex?: number;
  /**
   * Drawn inside the menu's root, so keys typed in a field here bubble to `pressKey`.
   */
  readonly headerComponents?: ReactNode;
  readonly footerComponents?: ReactNode;
  readonly className?: string;
  /** For a text field outside the menu that says itself which list it belongs to. */
  readonly listboxId?: string;
  /**
   * If given, the rows carry no `aria-selected` and the focused element gets no
   * `aria-activedescendant`. Without a `listboxId` it is told `undefined`.
   */
  readonly onActiveDescendantChange?: (optionId: string | undefined) => void;
}

interface MenuState<Item> {
  readonly selectedIndex: number;
  /** Follows the selected item when the list changes. */
  readonly selectedItemKey: string | undefined;
  /**
   * The list for which the selection was last worked out. It is null at first, so the first draw
   * counts as a change.
   */
  readonly items: readonly Item[] | null;
}

/** A list of choices, by pointer and by keyboard. Often with a search field above it. */
export class Menu<Item = any> extends Component<MenuProps<Item>, MenuState<Item>> {
  static readonly displayName = 'Menu';
  static readonly Item = MenuItem;
  static readonly NameEmailContent = MenuNameEmailContent;

  override state: MenuState<Item> = {
    selectedIndex: this.props.defaultSelectedIndex || 0,
    selectedItemKey: keyAt(this.props, this.props.defaultSelectedIndex || 0),
    items: null,
  };
  private readonly root = createRef<HTMLDivElement>();
  private readonly list = createRef<HTMLDivElement>();
  /**
   * Keeps the option ids of this menu apart from others when no `listboxId` is given.
   */
  private readonly ownListId = generateTempId();
  private isMounted = false;

  static getDerivedStateFromProps(props: MenuProps, state: MenuState<any>): MenuState<any> {
    // Also runs after each `setState`, so whatever `select` or `clearSelection` writes passes
    // through here. An empty list gives -1 and drops the key; once items come back, the default is
    // selected and not the earlier item.
    const selectedIndex = Math.max(-1, nextIndex(props, state));
    return { selectedIndex, selectedItemKey: keyAt(props, selectedIndex), items: props.items };
  }

  override componentDidMount() {
    this.isMounted = true;
  }

  override componentDidUpdate(_props: MenuProps<Item>, former: MenuState<Item>) {
    const { items, onActiveDescendantChange } = this.props;
    const { selectedItemKey } = this.state;
    // Comes before the return for an empty list, because the focused element must then lose its
    // reference to an option that is gone.
    this.tellActiveOption();
    if (items.length === 0) return;
    this.scrollToSelected();
    if (selectedItemKey !== former.selectedItemKey) {
      const hasOption = this.props.listboxId && selectedItemKey !== undefined;
      onActiveDescendantChange?.(hasOption ? this.optionId(selectedItemKey) : undefined);
    }
  }

  override componentWillUnmount() {
    this.isMounted = false;
  }

  getSelectedItem(): Item | undefined {
    return this.props.items[this.state.selectedIndex];
  }

  /**
   * Takes effect in a later turn, by which time the menu may be gone, hence the check. The cleared
   * selection lasts through draws with the same array; another array brings back the default.
   */
  clearSelection(): void {
    setTimeout(() => {
      if (this.isMounted) this.setState({ selectedIndex: -1, selectedItemKey: undefined });
    });
  }

  override render() {
    const { className = '', items, headerComponents, footerComponents } = this.props;
    // Goes through the whole list on each draw and only writes to the console.
    warnAboutKeys(this.props);
    return (
      <div
        ref={this.root}
        className={`menu ${className}`}
        role="group"
        tabIndex={-1}
        onFocus={() => this.tellActiveOption()}
        onKeyDown={event => this.pressKey(event)}
      >
        <div className="header-container">{headerComponents}</div>
        <div
          ref={this.list}
          className={`content-container${items.length === 0 ? ' empty' : ''}`}
          id={this.listId}
          role="listbox"
        >
          {items.map((item, index) => this.renderItem(item, index))}
        </div>
        <div className="footer-container">{footerComponents}</div>
      </div>
    );
  }

  private renderItem(item: Item, index: number) {
    const { itemContent, itemKey, itemChecked, onActiveDescendantChange } = this.props;
    const key = itemKey(item);
    const content = itemContent(item);
    // Its element stays untouched, without id, role or mouse handler from here. The Fragment
    // carries the key. Such rows still count in `index`, which therefore matches `items` and
    // `selectedIndex`.
    if (isMenuItem(content)) return <Fragment key={key}>{content}</Fragment>;
    return (
      <MenuItem
        key={key}
        id={this.optionId(key)}
        role="option"
        content={content}
        checked={itemChecked?.(item)}
        selected={index === this.state.selectedIndex}
        suppressAriaSelected={Boolean(onActiveDescendantChange)}
        onMouseDown={event => this.press(event, index)}
      />
    );
  }

  private optionId(key: string): string {
    return `${this.listId}-option-${key}`;
  }

  private get listId(): string {
    return this.props.listboxId ?? this.ownListId;
  }

  /** Screen readers read what has the focus, and that stays in the search field or on the menu. */
  private tellActiveOption() {
    const focused = document.activeElement;
    if (this.props.onActiveDescendantChange || !this.root.current!.contains(focused)) return;
    const { selectedItemKey } = this.state;
    if (selectedItemKey === undefined) focused!.removeAttribute('aria-activedescendant');
    else focused!.setAttribute('aria-activedescendant', this.optionId(selectedItemKey));
  }

  private press(event: MouseEvent, index: number) {
    // The focus stays where it is, such as in the search field.
    event.preventDefault();
    // Other buttons neither select nor choose, though their default is prevented as well.
    if (event.button !== 0) return;
    // The selection is set before the callback, which may close the menu.
    this.select(index);
    this.props.onSelect?.(this.props.items[index]!);
  }

  private pressKey(event: KeyboardEvent) {
    const { items, onSelect, onExpand, onEscape } = this.props;
    // These keys are left to the handlers around the menu. All others are stopped below, even
    // letters that mean nothing here, so that typing in a header field sets off no shortcut
    // outside.
    if (items.length === 0 || isCommandKey(event)) return;
    event.stopPropagation();
    // The key belongs to the text that is being composed.
    if (isComposing(event.nativeEvent)) return;

    const { key, shiftKey } = event;
    const selected = this.getSelectedItem();
    // False with nothing selected, and also when the index rests on a line, as it does at first in
    // a list that begins with one.
    const isChoice = selected !== undefined && !this.isDivider(selected);
    if (key === 'Enter' || key === 'Return') {
      // It would also act on whatever has the focus once the menu has closed.
      event.preventDefault();
      if (isChoice) onSelect?.(selected);
    } else if (onExpand && (key === 'Tab' || key === 'ArrowRight')) {
      // This branch comes before the moving keys, so with `onExpand` Tab no longer walks through
      // the items.
      event.preventDefault();
      if (isChoice) onExpand(selected);
    } else if (key === 'Escape') {
      onEscape?.();
    } else if (key === 'ArrowUp' || (key === 'Tab' && shiftKey)) {
      event.preventDefault();
      this.move(-1);
    } else if (key === 'ArrowDown' || key === 'Tab') {
      event.preventDefault();
      this.move(1);
    }
  }

  /**
   * Steps over lines, then holds the index within the list. In "a - b" a step of 1 from 0 meets
   * the line at 1 and ends at 2; another gives 3 and is held at 2. From -1 either direction leads
   * to 0.
   */
  private move(step: 1 | -1) {
    const { items } = this.props;
    let index = this.state.selectedIndex + step;
    while (items[index] !== undefined && this.isDivider(items[index]!)) index += step;
    this.select(Math.max(0, Math.min(index, items.length - 1)));
  }

  private select(selectedIndex: number) {
    this.setState({ selectedIndex, selectedItemKey: keyAt(this.props, selectedIndex) });
  }

  private isDivider(item: Item): boolean {
    const content = this.props.itemContent(item, this.props.itemContext);
    return isMenuItem(content) && Boolean(content.props.divider);
  }

  private scrollToSelected() {
    const list = this.list.current!;
    const selected = list.querySelector('.selected');
    if (!selected) return;
    const distance = DOMUtils.scrollAdjustmentToMakeNodeVisibleInContainer(selected, list);
    if (distance) list.scrollTop += distance;
  }
}

function isMenuItem(content: ReactNode): content is ReactElement<MenuItemProps> {
  // Compares the component itself, so a component that merely draws a `MenuItem` inside counts as
  // ordinary content.
  return isValidElement(content) && content.type === MenuItem;
}

function keyAt({ items, itemKey }: MenuProps, index: number): string | undefined {
  // The range check keeps `itemKey` from being called without an item.
  return index >= 0 && index < items.length ? itemKey(items[index]) : undefined;
}

/** Which item is selected after the properties may have changed. */
function nextIndex(
  { items, itemKey, defaultSelectedIndex = 0 }: MenuProps,
  { selectedIndex, selectedItemKey, items: formerItems }: MenuState<any>,
): number {
  const last = items.length - 1;
  // A default beyond the end becomes the last item: 5 in a list of three gives 2. For an empty
  // list it is -1.
  const fallback = Math.min(defaultSelectedIndex, last);
  if (items !== formerItems && items.length > 0) {
    if (selectedItemKey === undefined) return fallback;
    const index = items.findIndex(item => itemKey(item) === selectedItemKey);
    if (index !== -1) return index;
  }
  // Reached with the same list, or when the selected key is gone. The index then stays if it still
  // fits: with 1 selected, three new items select the second of them, while a single one gives the
  // fallback.
  return selectedIndex > last ? fallback : selectedIndex;
}

/** Faults of the code that shows the menu: the selection would jump. */
function warnAboutKeys({ items, itemKey }: MenuProps) {
  const known = new Map<string, unknown>();
  for (const item of items) {
    const key = itemKey(item);
    if (!key) console.warn('Menu parent did not return an itemKey for item', item);
    else if (known.has(key)) {
      console.warn('Menu items have colliding keys', known.get(key), item);
    }
    // Keeps the latest item for a key, so a third one with the same key is reported together with
    // the second.
    known.set(key, item);
  }
}
