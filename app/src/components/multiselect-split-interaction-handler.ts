import type { Model } from '../flux/models/model';
import {
  stepFrom,
  type InteractionContext,
  type InteractionHandler,
  type ShiftOptions,
} from './multiselect-list-interaction-handler';

/**
 * Where the open item shows beside the list: one item is open, or several are selected, never both.
 * A selection that shrinks to one item opens it.
 */
export class MultiselectSplitInteractionHandler<
  M extends Model = any,
> implements InteractionHandler<M> {
  constructor(private readonly context: InteractionContext<M>) {}

  cssClass(): string {
    return 'handler-split';
  }

  shouldShowFocus(): boolean {
    return true;
  }

  shouldShowKeyboardCursor(): boolean {
    return this.selection.count() > 1;
  }

  shouldShowCheckmarks(): boolean {
    return false;
  }

  onClick(item: M): void {
    this.context.onFocusItem(item);
    this.selection.clear();
    this.checkConsistency();
  }

  onMetaClick(item: M): void {
    this.turnFocusIntoSelection();
    this.selection.toggle(item);
    this.checkConsistency();
  }

  onShiftClick(item: M): void {
    this.turnFocusIntoSelection();
    this.selection.expandTo(item);
    this.checkConsistency();
  }

  onEnter(): void {}

  onSelect(items: readonly M[]): void {
    this.selection.set(items);
    this.checkConsistency();
  }

  onDeselect(): void {
    this.selection.clear();
    this.checkConsistency();
  }

  onSelectKeyboardItem(): void {
    this.checkConsistency();
  }

  onShift(delta: number, { select = false }: ShiftOptions = {}): void {
    const { dataSource, focusedId, keyboardCursorId, onFocusItem } = this.context;
    const isSelecting = this.selection.count() > 0 || (select && Boolean(focusedId));
    const id = isSelecting ? keyboardCursorId || focusedId || this.selection.top()?.id : focusedId;
    const step = stepFrom(id, delta, dataSource);
    if (!step) return;
    if (select) this.turnFocusIntoSelection();
    const move = isSelecting ? this.context.onSetCursorPosition : onFocusItem;
    move(step.next);
    if (select) this.selection.walk(step);
    this.checkConsistency();
  }

  private get selection() {
    return this.context.dataSource.selection;
  }

  private turnFocusIntoSelection(): void {
    this.context.onFocusItem(null);
    this.selection.add(this.context.focused);
  }

  private checkConsistency(): void {
    const { focused, onFocusItem } = this.context;
    if (this.selection.count() === 0) return;
    this.selection.add(focused);
    if (this.selection.count() > 1) {
      if (focused) onFocusItem(null);
      return;
    }
    onFocusItem(this.selection.top()!);
    this.selection.clear();
  }
}
