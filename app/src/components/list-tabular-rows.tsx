import { Component, type CSSProperties, type DragEvent, type Ref } from 'react';
import type { Model } from '../flux/models/model';
import { isEqualReact } from '../flux/models/utils/equality';
import type { ListTabularColumn } from './list-tabular-column';
import { ListTabularItem, type ItemHandlers, type ListItemProps } from './list-tabular-item';

export interface ListRow<M extends Model = any> {
  /** Nothing while the row is not loaded. */
  readonly item?: M;
  readonly idx: number;
  readonly itemProps?: ListItemProps;
  /** In pixels. Without them the row lies as if all rows had the usual height. */
  readonly top?: number;
  readonly height?: number;
}

/** What the list says about its rows as a whole. */
export interface RowsElementProps {
  readonly draggable?: boolean;
  readonly onDragStart?: (event: DragEvent) => void;
  readonly onDragEnd?: (event: DragEvent) => void;
  readonly role?: string;
  readonly ariaLabel?: string;
  readonly ariaMultiselectable?: boolean;
  readonly tabIndex?: number;
  readonly ariaActiveDescendant?: string;
}

export interface ListTabularRowsProps extends RowsElementProps, ItemHandlers {
  readonly rows: readonly ListRow[];
  /** Rows of another source are other rows, also when they show the same item. */
  readonly sourceNumber?: number;
  readonly columns: readonly ListTabularColumn[];
  readonly itemHeight: number;
  readonly innerStyles?: CSSProperties;
  readonly className?: string;
  readonly domRef?: Ref<HTMLDivElement>;
}

const NO_PROPS: ListItemProps = {};

/** The rows that are near enough to be seen, each in its place. */
export class ListTabularRows extends Component<ListTabularRowsProps> {
  static readonly displayName = 'ListTabularRows';

  override shouldComponentUpdate(next: ListTabularRowsProps) {
    return !isEqualReact(next, this.props);
  }

  override render() {
    const { rows, domRef, innerStyles, className = '', draggable, role, tabIndex } = this.props;
    const { ariaLabel, ariaMultiselectable, ariaActiveDescendant } = this.props;
    return (
      <div
        ref={domRef}
        className={`list-rows ${className}`}
        style={innerStyles}
        draggable={draggable}
        onDragStart={event => this.props.onDragStart?.(event)}
        onDragEnd={event => this.props.onDragEnd?.(event)}
        role={role}
        tabIndex={tabIndex}
        aria-label={ariaLabel}
        aria-multiselectable={ariaMultiselectable}
        aria-activedescendant={ariaActiveDescendant}
      >
        {rows.map(row => this.renderRow(row))}
      </div>
    );
  }

  private renderRow({ item, idx, itemProps = NO_PROPS, top, height }: ListRow) {
    if (!item) return null;
    const { columns, itemHeight, sourceNumber = 0 } = this.props;
    return (
      <ListTabularItem
        key={`${sourceNumber}:${item.id || idx}`}
        item={item}
        itemProps={itemProps}
        metrics={{ top: top ?? idx * itemHeight, height: height ?? itemHeight }}
        columns={columns}
        onSelect={this.select}
        onClick={this.click}
        onDoubleClick={this.doubleClick}
      />
    );
  }

  // Rows keep their handlers while nothing else changes, so these look up the present ones.
  private readonly select: ItemHandlers['onSelect'] = (...args) => this.props.onSelect?.(...args);
  private readonly click: ItemHandlers['onClick'] = (...args) => this.props.onClick?.(...args);
  private readonly doubleClick: ItemHandlers['onDoubleClick'] = (...args) =>
    this.props.onDoubleClick?.(...args);
}
