import { Component, type ComponentType, type ReactNode } from 'react';
import { LazyRenderedList } from '../lazy-rendered-list';
import { elementAttributes } from './element-attributes';
import { TableDataSource } from './table-data-source';

/** Rows and cells also get everything in `extraProps`, and hand what they do not know to their element. */
interface ForElement {
  readonly className?: string;
  readonly [attribute: string]: any;
}

export interface TableCellProps extends ForElement {
  readonly isHeader?: boolean;
  readonly children?: ReactNode;
}

export interface TableRowProps extends ForElement {
  readonly tableDataSource: TableDataSource;
  /** Absent for the row of the column names. */
  readonly rowIdx?: number | null;
  readonly isHeader?: boolean;
  readonly displayNumbers?: boolean;
  readonly extraProps?: object;
  readonly CellRenderer?: ComponentType<any>;
}

export interface TableProps extends ForElement {
  readonly tableDataSource: TableDataSource;
  readonly displayHeader?: boolean;
  readonly displayNumbers?: boolean;
  /** In pixels. */
  readonly rowHeight?: number;
  readonly bodyHeight?: number;
  readonly extraProps?: object;
  readonly RowRenderer?: ComponentType<any>;
  readonly CellRenderer?: ComponentType<any>;
}

export function TableCell({ className, isHeader, children, ...others }: TableCellProps) {
  const Tag = isHeader ? 'th' : 'td';
  return (
    <Tag {...elementAttributes(Tag, others)} className={classes('table-cell', className)}>
      {children}
    </Tag>
  );
}
TableCell.displayName = 'TableCell';

export function TableRow(props: TableRowProps) {
  const { className, displayNumbers, isHeader, tableDataSource, rowIdx, extraProps } = props;
  const { CellRenderer = TableCell } = props;
  return (
    <tr
      {...elementAttributes('tr', props)}
      className={classes('table-row', isHeader && 'table-row-header', className)}
    >
      {displayNumbers && (
        <TableCell className="numbered-cell" isHeader={isHeader}>
          {isHeader ? null : rowIdx! + 1}
        </TableCell>
      )}
      {tableDataSource.columns().map((_, colIdx) => (
        <CellRenderer
          key={colIdx}
          tableDataSource={tableDataSource}
          rowIdx={rowIdx}
          colIdx={colIdx}
          {...extraProps}
        >
          {tableDataSource.cellAt({ rowIdx, colIdx })}
        </CellRenderer>
      ))}
    </tr>
  );
}
TableRow.displayName = 'TableRow';

/** Rows of cells below the names of their columns. Of a long table, only the rows in view are drawn. */
export class Table extends Component<TableProps> {
  static readonly displayName = 'Table';
  static readonly TableDataSource = TableDataSource;

  override render() {
    const { props } = this;
    const { className, displayHeader, tableDataSource, rowHeight, bodyHeight } = props;
    return (
      <div {...elementAttributes('div', props)} className={classes('umbrine-table', className)}>
        <table>
          {displayHeader && (
            <thead>{this.renderRow(null, { ...props.extraProps, isHeader: true })}</thead>
          )}
          <LazyRenderedList
            items={tableDataSource.rows()}
            itemHeight={rowHeight}
            containerHeight={bodyHeight}
            BufferTag="tr"
            ItemRenderer={this.BodyRow}
            RootRenderer="tbody"
          />
        </table>
      </div>
    );
  }

  /** One component for all time: with another at each drawing, every row would be made anew. */
  private readonly BodyRow = ({ idx }: { readonly idx: number }) =>
    this.renderRow(idx, this.props.extraProps);

  private renderRow(rowIdx: number | null, extraProps: object = {}) {
    const { RowRenderer = TableRow, CellRenderer = TableCell } = this.props;
    const { displayNumbers, tableDataSource } = this.props;
    return (
      <RowRenderer
        rowIdx={rowIdx}
        displayNumbers={displayNumbers}
        tableDataSource={tableDataSource}
        extraProps={extraProps}
        CellRenderer={CellRenderer}
        {...extraProps}
      />
    );
  }
}

export function classes(...names: readonly (string | false | undefined)[]): string {
  return names.filter(Boolean).join(' ');
}
