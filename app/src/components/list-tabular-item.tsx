import { Component, type MouseEvent, type ReactNode } from 'react';
import type { Model } from '../flux/models/model';
import { isEqualReact } from '../flux/models/utils/equality';
import type { ListTabularColumn } from './list-tabular-column';
import { SwipeContainer, type SwipeActions } from './swipe-container';

/** What the owner of a list says about one of its rows. */
export interface ListItemProps extends SwipeActions {
  readonly className?: string;
  readonly id?: string;
  readonly role?: string;
  readonly ariaSelected?: boolean;
  readonly ariaLabel?: string;
  /** Everything else is for the row's outer element. */
  readonly [forOuterElement: string]: unknown;
}

export type ItemHandler<M extends Model = any> = (item: M, event: MouseEvent) => void;

export interface ItemHandlers<M extends Model = any> {
  /** Told of each click, in this order. A double click is two clicks as well. */
  readonly onSelect?: ItemHandler<M>;
  readonly onClick?: ItemHandler<M>;
  readonly onDoubleClick?: ItemHandler<M>;
}

export interface ListTabularItemProps<M extends Model = any> extends ItemHandlers<M> {
  readonly item: M;
  readonly itemProps: ListItemProps;
  /** In pixels, from the top of the list. */
  readonly metrics: { readonly top: number; readonly height: number };
  readonly columns: readonly ListTabularColumn[];
}

const DOUBLE_CLICK_MS = 350;

/** One row of a list. Nothing in it is drawn again before something that it shows has changed. */
export class ListTabularItem extends Component<ListTabularItemProps> {
  static readonly displayName = 'ListTabularItem';
  private lastClick = -Infinity;
  private cells: readonly ReactNode[] | null = null;

  override shouldComponentUpdate(next: ListTabularItemProps) {
    const { columns, item } = this.props;
    if (next.columns !== columns || !isEqualReact(next.item, item)) this.cells = null;
    return this.cells === null || !isEqualReact(next, this.props, { ignoreKeys: ['item'] });
  }

  override render() {
    const { className, id, role, ariaSelected, ariaLabel, ...others } = this.props.itemProps;
    const { top, height } = this.props.metrics;
    return (
      <SwipeContainer
        {...others}
        role="presentation"
        onClick={this.click}
        style={{ position: 'absolute', top, width: '100%', height }}
      >
        <div
          className={`list-item list-tabular-item ${className ?? ''}`}
          style={{ height }}
          role={role}
          id={id}
          aria-selected={ariaSelected}
          aria-label={ariaLabel}
        >
          {(this.cells ??= this.drawCells())}
        </div>
      </SwipeContainer>
    );
  }

  private drawCells(): readonly ReactNode[] {
    const { columns, item } = this.props;
    const names = new Set<string>();
    return columns.map(({ name, flex, width, resolver }) => {
      if (names.has(name)) console.warn(`ListTabular: two columns are named "${name}"`);
      names.add(name);
      return (
        <div key={name} className={`list-column list-column-${name}`} style={{ flex, width }}>
          {resolver(item, this)}
        </div>
      );
    });
  }

  private readonly click = (event: MouseEvent) => {
    const { item, onSelect, onClick, onDoubleClick } = this.props;
    const now = performance.now();
    onSelect?.(item, event);
    onClick?.(item, event);
    if (now - this.lastClick < DOUBLE_CLICK_MS) onDoubleClick?.(item, event);
    this.lastClick = now;
  };
}
