import type { Model } from '../flux/models/model';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import { isMessageRowId, threadIdOfRow } from '../utils/message-row-ids';
import type { ListDataSource } from './list-data-source';

/** The list as it was when the gesture began. */
export interface InteractionContext<M extends Model = any> {
  readonly dataSource: ListDataSource<M>;
  /** What is open. */
  readonly focused?: M | null;
  readonly focusedId?: string | null;
  /** Where the keyboard stands. */
  readonly keyboardCursorId?: string | null;
  readonly onFocusItem: (item: M | null) => void;
  readonly onSetCursorPosition: (item: M | null) => void;
}

export interface ShiftOptions {
  /** Whether the rows on the way are selected. */
  readonly select?: boolean;
}

/** What clicks and keys do to a list. Each layout has rules of its own. */
export interface InteractionHandler<M extends Model = any> {
  cssClass(): string;
  shouldShowFocus(): boolean;
  shouldShowKeyboardCursor(): boolean;
  shouldShowCheckmarks(): boolean;
  onClick(item: M): void;
  onMetaClick(item: M): void;
  onShiftClick(item: M): void;
  onEnter(): void;
  onSelect(items: readonly M[]): void;
  onDeselect(): void;
  onSelectKeyboardItem(): void;
  onShift(delta: number, options?: ShiftOptions): void;
}

/** Where the list has the window to itself: a click opens, check marks and modifier keys select. */
export class MultiselectListInteractionHandler<
  M extends Model = any,
> implements InteractionHandler<M> {
  constructor(private readonly context: InteractionContext<M>) {}

  cssClass(): string {
    return 'handler-list';
  }

  shouldShowFocus(): boolean {
    return false;
  }

  shouldShowKeyboardCursor(): boolean {
    return true;
  }

  shouldShowCheckmarks(): boolean {
    return true;
  }

  onClick(item: M): void {
    this.context.onFocusItem(item);
  }

  onMetaClick(item: M): void {
    this.selection.toggle(item);
    this.context.onSetCursorPosition(item);
  }

  onShiftClick(item: M): void {
    this.selection.expandTo(item);
    this.context.onSetCursorPosition(item);
  }

  onEnter(): void {
    const { dataSource, keyboardCursorId, onFocusItem } = this.context;
    const item = keyboardCursorId && dataSource.getById(keyboardCursorId);
    if (item) onFocusItem(item);
  }

  onSelect(items: readonly M[]): void {
    this.selection.set(items);
  }

  onDeselect(): void {
    this.selection.clear();
  }

  onSelectKeyboardItem(): void {
    const { dataSource, focusedId, keyboardCursorId } = this.context;
    const id = isRootSheetOnTop() ? keyboardCursorId : focusedId;
    if (id) this.selection.toggle(dataSource.getById(id));
  }

  onShift(delta: number, { select = false }: ShiftOptions = {}): void {
    const { dataSource, focusedId, keyboardCursorId, onFocusItem } = this.context;
    const isListInView = isRootSheetOnTop();
    const step = stepFrom(isListInView ? keyboardCursorId : focusedId, delta, dataSource);
    if (!step) return;
    // With a conversation open over the list, the keyboard goes from one conversation to the next.
    const move = isListInView ? this.context.onSetCursorPosition : onFocusItem;
    move(step.next);
    if (select) this.selection.walk(step);
  }

  private get selection() {
    return this.context.dataSource.selection;
  }
}

function isRootSheetOnTop(): boolean {
  return WorkspaceStore.topSheet()?.root === true;
}

interface Step<M extends Model> {
  readonly current: M | null | undefined;
  readonly next: M;
}

/** Nothing when there is nowhere to go: in an empty list, or towards a row that is still loading. */
export function stepFrom<M extends Model>(
  id: string | null | undefined,
  delta: number,
  dataSource: ListDataSource<M>,
): Step<M> | null {
  const current = id ? dataSource.getById(id) : null;
  let index = (id ? dataSource.indexOfId(id) : -1) + delta;
  const isPassedOver = (row: M | null | undefined) =>
    Boolean(row && (isMessageRowId(row.id) || dataSource.isHeading(row)));
  while (isPassedOver(dataSource.get(index))) index += Math.sign(delta);
  const next = dataSource.get(Math.max(0, Math.min(index, dataSource.count() - 1)));
  if (!next || dataSource.isHeading(next)) return null;
  return { current, next: current && isMessageOf(id!, next) ? current : next };
}

function isMessageOf(threadId: string, row: Model | null | undefined): boolean {
  return Boolean(row) && row!.id !== threadId && threadIdOfRow(row!.id) === threadId;
}
