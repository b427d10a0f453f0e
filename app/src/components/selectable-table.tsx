import { Component, createRef, type FragmentInstance, Fragment } from 'react';
import { scrollIntoViewIfNeeded } from '../dom-utils';
import { isRTL } from '../intl';
import { AutoFocuses } from './decorators/auto-focuses';
import { compose } from './decorators/compose';
import {
  ListensToMovementKeys,
  type MovementHandlers,
} from './decorators/listens-to-movement-keys';
import { rootElementOf } from './root-element';
import {
  Table,
  TableCell,
  TableRow,
  classes,
  type TableCellProps,
  type TableProps,
  type TableRowProps,
} from './table/table';
import type { TableDataSource } from './table/table-data-source';

/** The selected cell. */
export interface TableSelection {
  /** Null for the row of the column names. */
  readonly rowIdx: number | null;
  readonly colIdx: number;
  /** That has led there: fields take the focus after some. */
  readonly key?: string | null;
}

/** By how much the owner shall move the selection. */
export interface SelectionShift {
  readonly row?: number;
  readonly col?: number;
  readonly key?: string;
}

interface Selectable {
  readonly selection: TableSelection;
  readonly onSetSelection: (selection: TableSelection) => void;
  readonly onShiftSelection: (shift: SelectionShift) => void;
}

export interface SelectableTableCellProps extends TableCellProps, Selectable {
  readonly tableDataSource: TableDataSource;
  readonly rowIdx?: number | null;
  readonly colIdx: number;
}

export class SelectableTableCell extends Component<SelectableTableCellProps> {
  static readonly displayName = 'SelectableTableCell';

  override shouldComponentUpdate(next: SelectableTableCellProps) {
    const { props } = this;
    return (
      next.tableDataSource.cellAt(next) !== props.tableDataSource.cellAt(props) ||
      isSelected(next) !== isSelected(props)
    );
  }

  isSelected(): boolean {
    return isSelected(this.props);
  }

  isSelectedUsingKey(key: string): boolean {
    return this.isSelected() && this.props.selection.key === key;
  }

  isInLastRow(): boolean {
    const { rowIdx, tableDataSource } = this.props;
    return rowIdx === tableDataSource.rows().length - 1;
  }

  override render() {
    const { className } = this.props;
    return (
      <TableCell
        {...this.props}
        className={classes(className, this.isSelected() && 'selected')}
        onClick={() => this.select()}
      />
    );
  }

  private select() {
    const { rowIdx = null, colIdx, onSetSelection } = this.props;
    if (!this.isSelected()) onSetSelection({ rowIdx, colIdx, key: null });
  }
}

function isSelected({ selection, rowIdx = null, colIdx }: SelectableTableCellProps): boolean {
  return selection.rowIdx === rowIdx && selection.colIdx === colIdx;
}

export interface SelectableTableRowProps extends TableRowProps, Selectable {}

export class SelectableTableRow extends Component<SelectableTableRowProps> {
  static readonly displayName = 'SelectableTableRow';
  private readonly content = createRef<FragmentInstance>();

  override shouldComponentUpdate(next: SelectableTableRowProps) {
    const { props } = this;
    return (
      next.tableDataSource.rowAt(next.rowIdx) !== props.tableDataSource.rowAt(props.rowIdx) ||
      isRowSelected(next) !== isRowSelected(props) ||
      next.selection.colIdx !== props.selection.colIdx
    );
  }

  override componentDidUpdate() {
    if (isRowSelected(this.props)) {
      scrollIntoViewIfNeeded(rootElementOf(this.content.current), false);
    }
  }

  override render() {
    const { className } = this.props;
    return (
      <Fragment ref={this.content}>
        <TableRow
          {...this.props}
          className={classes(className, isRowSelected(this.props) && 'selected')}
        />
      </Fragment>
    );
  }
}

function isRowSelected({ selection, rowIdx = null }: SelectableTableRowProps): boolean {
  return selection.rowIdx === rowIdx;
}

export interface SelectableTableProps extends TableProps, Selectable {}

/** A table with one selected cell, which pointer and keyboard move. Its owner keeps the selection. */
class SelectableTableComponent extends Component<SelectableTableProps> implements MovementHandlers {
  static readonly displayName = 'SelectableTable';

  override shouldComponentUpdate({ tableDataSource, selection }: SelectableTableProps) {
    const { props } = this;
    return tableDataSource !== props.tableDataSource || selection !== props.selection;
  }

  onArrowUp = (event: unknown) => this.shift({ row: -1 }, event);
  onArrowDown = (event: unknown) => this.shift({ row: 1 }, event);
  onArrowLeft = (event: unknown) => this.shift({ col: isRTL ? 1 : -1 }, event);
  onArrowRight = (event: unknown) => this.shift({ col: isRTL ? -1 : 1 }, event);
  onEnter = (event: unknown) => this.shift({ row: 1 }, event);

  /** From the end of a row to the beginning of the next. */
  onTab = (event: unknown) => {
    const { colIdx } = this.props.selection;
    const isAtEnd = colIdx === this.lastColumn;
    this.shift(isAtEnd ? { row: 1, col: -this.lastColumn } : { col: 1 }, event);
  };

  onShiftTab = (event: unknown) => {
    const isAtBeginning = this.props.selection.colIdx === 0;
    this.shift(isAtBeginning ? { row: -1, col: this.lastColumn } : { col: -1 }, event);
  };

  override render() {
    const { selection, onSetSelection, onShiftSelection, extraProps } = this.props;
    return (
      <Table
        RowRenderer={SelectableTableRow}
        CellRenderer={SelectableTableCell}
        {...this.props}
        extraProps={{ ...extraProps, selection, onSetSelection, onShiftSelection }}
      />
    );
  }

  private get lastColumn(): number {
    return this.props.tableDataSource.columns().length - 1;
  }

  private shift(shift: SelectionShift, event: unknown) {
    const { key } = event as { readonly key?: string };
    this.props.onShiftSelection({ ...shift, key });
  }
}

export const SelectableTable = compose(SelectableTableComponent, ListensToMovementKeys, base =>
  AutoFocuses(base, { onUpdate: false }),
);
