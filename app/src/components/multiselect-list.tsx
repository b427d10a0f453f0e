import { Component, createRef, type DragEvent, type MouseEvent } from 'react';
import type { Model } from '../flux/models/model';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import type { LayoutMode } from '../flux/stores/workspace/sheets';
import { DoubleClicks } from '../platform/double-clicks';
import type { CommandHandlers } from '../registries/command-registry';
import { focusIn } from './focus-container';
import { KeyCommandsRegion } from './key-commands-region';
import type { ListDataSource } from './list-data-source';
import { ListTabular, ListTabularColumn, type ListTabularProps } from './list-tabular';
import type { ListItemProps } from './list-tabular-item';
import {
  MultiselectListInteractionHandler,
  type InteractionContext,
  type InteractionHandler,
  type ShiftOptions,
} from './multiselect-list-interaction-handler';
import { MultiselectSplitInteractionHandler } from './multiselect-split-interaction-handler';
import { selectAll } from './select-all';
import { SelectionStatus } from './selection-status';
import { Spinner } from './spinner';

/** What a `FocusContainer` around the list gives it. */
type FocusProps<M extends Model> = Partial<Omit<InteractionContext<M>, 'dataSource'>>;

export interface MultiselectListProps<M extends Model = any>
  extends Omit<ListTabularProps<M>, 'dataSource' | 'onDragStart'>, FocusProps<M> {
  /** As long as there is none, the list shows that it is waiting. */
  readonly dataSource?: ListDataSource<M>;
  readonly itemPropsProvider: (item: M, index: number) => ListItemProps;
  /** Further commands, heard while the list is there. */
  readonly keymapHandlers?: CommandHandlers;
  /** Puts the items into the drag. Without it nothing can be dragged. */
  readonly onDragItems?: (event: DragEvent, items: M[]) => void;
  readonly ariaLabelForItem?: (item: M) => string;
  /** The name of the collection, from a `FocusContainer`. */
  readonly collection?: string;
}

/**
 * A list of which one item is open and several can be selected, by mouse and by keyboard. The rules
 * differ between the layouts, so that each gesture does what the person expects there.
 */
export class MultiselectList<M extends Model = any> extends Component<MultiselectListProps<M>> {
  static readonly displayName = 'MultiselectList';
  private readonly root = createRef<HTMLDivElement>();
  private readonly list = createRef<ListTabular<M>>();
  private stopListening: (() => void) | undefined;
  private columns: { from: unknown; mode: LayoutMode; shown: readonly ListTabularColumn[] } | null =
    null;
  /** Where the row that the keys act on was last. Far from the view, the source does not hold it. */
  private activeIndex = -1;
  private commands: { from: unknown; all: CommandHandlers } | null = null;
  private readonly checks = new DoubleClicks();

  get rootElement(): HTMLDivElement | null {
    return this.root.current;
  }

  /** Acts on the list as it is now. To be asked for anew for each gesture. */
  handler(): InteractionHandler<M> {
    const { dataSource, collection } = this.props;
    const { onFocusItem = () => {}, onSetCursorPosition = () => {} } = this.props;
    // The next key can come before the list shows what the last one did.
    const { focused, focusedId, keyboardCursorId } = collection ? focusIn(collection) : this.props;
    const Handler =
      WorkspaceStore.layoutMode() === 'list'
        ? MultiselectListInteractionHandler
        : MultiselectSplitInteractionHandler;
    return new Handler<M>({
      dataSource: dataSource!,
      focused,
      focusedId,
      keyboardCursorId,
      onFocusItem,
      onSetCursorPosition,
    });
  }

  /** The whole selection when the pointer is on a selected row, else that row alone. */
  itemsForMouseEvent({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): M[] {
    const id = this.itemIdAtPoint(clientX, clientY);
    const { dataSource } = this.props;
    if (!id || !dataSource) return [];
    if (dataSource.selection.ids().includes(id)) return dataSource.selection.items();
    const item = dataSource.getById(id);
    return item && !dataSource.isHeading(item) ? [item] : [];
  }

  itemIdAtPoint(x: number, y: number): string | null {
    const row = document.elementFromPoint(x, y)?.closest('[data-item-id]');
    return row?.getAttribute('data-item-id') ?? null;
  }

  override componentDidMount() {
    this.stopListening = WorkspaceStore.listen(() => this.forceUpdate());
  }

  override componentDidUpdate({ focusedId, keyboardCursorId }: MultiselectListProps<M>) {
    const { props } = this;
    props.onComponentDidUpdate?.();
    const hasMoved = props.focusedId !== focusedId || props.keyboardCursorId !== keyboardCursorId;
    const index = this.indexOfActiveRow();
    if (hasMoved || index !== -1) this.activeIndex = index;
    if (!hasMoved) return;
    const rows = this.root.current;
    const row =
      rows?.querySelector('.list-item.focused') ??
      rows?.querySelector('.list-item.keyboard-cursor');
    if (row) this.list.current?.scrollTo(row);
    // Otherwise the next keys would act on what nobody sees.
    else if (index !== -1) this.list.current?.scrollToIndex(index);
  }

  private indexOfActiveRow(): number {
    const { dataSource, focusedId, keyboardCursorId } = this.props;
    if (!dataSource) return -1;
    const shownId = this.handler().shouldShowFocus() ? focusedId : null;
    const id = shownId ?? keyboardCursorId;
    return id ? dataSource.indexOfId(id) : -1;
  }

  override componentWillUnmount() {
    this.stopListening?.();
  }

  override render() {
    const { dataSource, className = '', ariaLabel, ...others } = this.props;
    const { keymapHandlers: _, onDragItems: _1, onComponentDidUpdate: _2, ...passedOn } = others;
    if (!dataSource) {
      return (
        <div className={className} aria-label={ariaLabel}>
          <Spinner visible />
        </div>
      );
    }
    const { focusedId, keyboardCursorId } = others;
    const activeId = keyboardCursorId || focusedId;
    return (
      <KeyCommandsRegion
        ref={this.root}
        className={`${className} ${this.handler().cssClass()}`}
        globalHandlers={this.commandHandlers()}
      >
        <ListTabular<M>
          ref={this.list}
          role="listbox"
          ariaLabel={ariaLabel}
          ariaMultiselectable={WorkspaceStore.layoutMode() === 'list'}
          tabIndex={0}
          ariaActiveDescendant={activeId ? `list-item-${activeId}` : undefined}
          {...passedOn}
          columns={this.columnsToShow()}
          dataSource={dataSource}
          itemPropsProvider={this.propsOfItem}
          onSelect={this.click}
          onDragStart={this.startDrag}
        />
        <SelectionStatus dataSource={dataSource} collection={others.collection} />
      </KeyCommandsRegion>
    );
  }

  /** The same ones while nothing changes, or every cell would be drawn again. */
  private columnsToShow(): readonly ListTabularColumn[] {
    const { columns: from } = this.props;
    const mode = WorkspaceStore.layoutMode();
    if (this.columns?.from !== from || this.columns.mode !== mode) {
      const shown = mode === 'list' ? [this.checkColumn, ...from] : from;
      this.columns = { from, mode, shown };
    }
    return this.columns.shown;
  }

  private readonly checkColumn = new ListTabularColumn<M>({
    name: 'Check',
    resolver: item => (
      <div className="checkmark" onClick={event => this.check(item, event)}>
        <div className="inner" />
      </div>
    ),
  });

  private check(item: M, event: MouseEvent) {
    event.stopPropagation();
    // It would take back what the first half has done.
    if (this.checks.firstHalfOf(event)) return;
    if (event.shiftKey) this.extendTo(item);
    else this.handler().onMetaClick(item);
  }

  /** Hundreds of rows may lie between the two clicks, and the first one is not held any more. */
  private extendTo(item: M) {
    const { dataSource, collection } = this.props;
    const { selection } = dataSource!;
    const { focused } = collection ? focusIn(collection) : this.props;
    const start: M | null | undefined = selection.top() ?? focused;
    if (!start || dataSource!.indexOfId(start.id) !== -1) {
      return this.handler().onShiftClick(item);
    }
    void dataSource!.itemsBetween(start, item).then(range => {
      // The person may have gone elsewhere.
      if (range.length === 0 || this.props.dataSource !== dataSource) return;
      const ids = new Set(range.map(({ id }) => id));
      const others = selection.items().filter(({ id }) => !ids.has(id));
      this.handler().onSelect([...others, ...range]);
    });
  }

  private readonly propsOfItem = (item: M, index: number): ListItemProps => {
    const { dataSource, itemPropsProvider, ariaLabelForItem, focusedId } = this.props;
    const { keyboardCursorId } = this.props;
    const { className = '', ...others } = itemPropsProvider(item, index);
    const handler = this.handler();
    const selectedIds = dataSource!.selection.ids();
    const isSelected = selectedIds.includes(item.id);
    const isShown = item.id === focusedId && handler.shouldShowFocus();
    const next = isSelected ? null : dataSource!.get(index + 1);
    const classes = [
      isSelected && 'selected',
      next && selectedIds.includes(next.id) && 'next-is-selected',
      isShown && 'focused',
      item.id === keyboardCursorId && handler.shouldShowKeyboardCursor() && 'keyboard-cursor',
    ];
    return {
      ...others,
      className: `${className} ${classes.filter(Boolean).join(' ')}`,
      'data-item-id': item.id,
      id: `list-item-${item.id}`,
      role: 'option',
      ariaSelected: isSelected || isShown,
      ariaLabel: ariaLabelForItem?.(item),
    };
  };

  private readonly click = (item: M, event: MouseEvent) => {
    if (this.props.dataSource!.isHeading(item)) return;
    const handler = this.handler();
    if (event.metaKey || event.ctrlKey) handler.onMetaClick(item);
    else if (event.shiftKey) this.extendTo(item);
    else handler.onClick(item);
  };

  private readonly startDrag = (event: DragEvent) => {
    const { onDragItems } = this.props;
    const items = onDragItems ? this.itemsForMouseEvent(event) : [];
    if (items.length === 0) event.preventDefault();
    else onDragItems!(event, items);
  };

  private commandHandlers(): CommandHandlers {
    const { keymapHandlers: from } = this.props;
    if (!this.commands || this.commands.from !== from) {
      this.commands = { from, all: { ...from, ...this.ownCommands } };
    }
    return this.commands.all;
  }

  private readonly ownCommands: CommandHandlers = {
    'core:focus-item': () => this.handler().onEnter(),
    'core:select-item': () => {
      this.handler().onSelectKeyboardItem();
      // The next key would act on it, though the person may have scrolled away.
      if (this.activeIndex !== -1) this.list.current?.scrollToIndex(this.activeIndex);
    },
    'core:next-item': () => this.move(1),
    'core:previous-item': () => this.move(-1),
    'core:select-down': () => this.move(1, { select: true }),
    'core:select-up': () => this.move(-1, { select: true }),
    'core:list-page-up': () => this.list.current?.scrollByPage(-1),
    'core:list-page-down': () => this.list.current?.scrollByPage(1),
    'core:pop-sheet': (event: Event) => {
      // The next press leads out of a search.
      if (this.props.dataSource?.selection.count()) event.stopPropagation();
      this.deselect();
    },
    'multiselect-list:select-all': () => this.selectAll(),
    'multiselect-list:deselect-all': () => this.deselect(),
  };

  private move(delta: number, options?: ShiftOptions) {
    const { dataSource } = this.props;
    if (!dataSource) return;
    // Without a row to go on from, the keys begin at the top.
    const start = Math.max(0, this.activeIndex);
    // The person has scrolled far away. The first key only leads back.
    if (!dataSource.get(start) && this.indexOfActiveRow() === -1) {
      this.list.current?.scrollToIndex(start);
      return;
    }
    this.handler().onShift(delta, options);
    setTimeout(() => this.list.current?.focusListbox(), 0);
  }

  // Not while something else lies over the list: the person does not see what is selected there.

  private deselect() {
    if (WorkspaceStore.topSheet()?.root) this.handler().onDeselect();
  }

  private selectAll() {
    const { dataSource } = this.props;
    if (dataSource && WorkspaceStore.topSheet()?.root)
      void selectAll(dataSource, { select: items => this.handler().onSelect(items) });
  }
}
