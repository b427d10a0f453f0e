import {
  Component,
  createRef,
  type ComponentType,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
} from 'react';
import { isComposing } from '../platform/composing-keys';
import { RetinaImg } from './retina-img';
import {
  SelectableTable,
  SelectableTableCell,
  type SelectableTableCellProps,
  type SelectableTableProps,
} from './selectable-table';
import { elementAttributes } from './table/element-attributes';
import type { CellChange } from './table/table-data-source';

interface Editable {
  readonly onCellEdited?: (change: CellChange) => void;
  /** Asked for with Enter in the last row. */
  readonly onAddRow?: () => void;
  readonly inputProps?: object;
  /** Must render an input element. */
  readonly InputRenderer?: ComponentType<any>;
}

const KEYS_INTO_FIELDS = ['Tab', 'Enter', 'Return'];

function DefaultInput(props: Readonly<Record<string, unknown>>) {
  return <input {...elementAttributes('input', props)} />;
}

/** A cell that is a field. It tells of its text when the person leaves it. */
export class EditableTableCell extends Component<SelectableTableCellProps & Editable> {
  static readonly displayName = 'EditableTableCell';
  private readonly cell = createRef<SelectableTableCell>();
  private readonly container = createRef<HTMLDivElement>();

  override componentDidMount() {
    this.focusWhenEntered();
  }

  override componentDidUpdate({ selection }: SelectableTableCellProps) {
    // Not for a new text: the person has just left the field.
    if (selection !== this.props.selection) this.focusWhenEntered();
  }

  override render() {
    const { props } = this;
    const { tableDataSource, rowIdx, colIdx, isHeader, inputProps } = props;
    const { InputRenderer = DefaultInput } = props;
    return (
      <SelectableTableCell {...props} ref={this.cell}>
        <div ref={this.container} tabIndex={0}>
          <InputRenderer
            type="text"
            rowIdx={rowIdx}
            colIdx={colIdx}
            tableDataSource={tableDataSource}
            isHeader={isHeader}
            defaultValue={tableDataSource.cellAt({ rowIdx, colIdx }) ?? ''}
            onBlur={(event: FocusEvent<HTMLInputElement>) => this.commit(event.target.value)}
            onKeyDown={(event: KeyboardEvent) => this.pressKey(event)}
            {...inputProps}
          />
        </div>
      </SelectableTableCell>
    );
  }

  private focusWhenEntered() {
    const { current } = this.cell;
    if (!KEYS_INTO_FIELDS.some(key => current!.isSelectedUsingKey(key))) return;
    this.container.current!.querySelector('input')?.focus();
  }

  private commit(value: string) {
    const { tableDataSource, rowIdx, colIdx, isHeader = false, onCellEdited } = this.props;
    if (value === tableDataSource.cellAt({ rowIdx, colIdx })) return;
    onCellEdited?.({ rowIdx, colIdx, isHeader, value });
  }

  private pressKey(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'Escape') {
      event.stopPropagation();
      this.container.current!.focus();
    } else if (['Enter', 'Return'].includes(event.key) && this.cell.current!.isInLastRow()) {
      event.stopPropagation();
      this.props.onAddRow?.();
    }
  }
}

export interface EditableTableProps extends SelectableTableProps, Editable {
  readonly onAddColumn?: (event: MouseEvent) => void;
  readonly onRemoveColumn?: (event: MouseEvent) => void;
}

/** A table to write in. */
export function EditableTable(props: EditableTableProps) {
  const { onAddRow, onCellEdited, inputProps = {}, InputRenderer = DefaultInput } = props;
  const { onAddColumn, onRemoveColumn } = props;
  const table = (
    <SelectableTable
      {...props}
      className="editable-table"
      CellRenderer={EditableTableCell}
      extraProps={{ onAddRow, onCellEdited, inputProps, InputRenderer }}
    />
  );
  if (!onAddColumn || !onRemoveColumn) return table;
  return (
    <div className="editable-table-container">
      {table}
      <div className="column-actions">
        <ColumnButton image="icon-column-plus.png" onClick={onAddColumn} />
        <ColumnButton image="icon-column-minus.png" onClick={onRemoveColumn} />
      </div>
    </div>
  );
}
EditableTable.displayName = 'EditableTable';

interface ColumnButtonProps {
  readonly image: string;
  readonly onClick: (event: MouseEvent) => void;
}

function ColumnButton({ image, onClick }: ColumnButtonProps) {
  return (
    <button type="button" className="btn btn-small" onClick={onClick}>
      <RetinaImg name={image} mode={RetinaImg.Mode.ContentPreserve} />
    </button>
  );
}
