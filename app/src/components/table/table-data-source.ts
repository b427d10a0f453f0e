/** A text, or null for nothing. */
export type CellValue = any;

export interface TableData {
  /** Their names. */
  readonly columns: readonly CellValue[];
  readonly rows: readonly (readonly CellValue[])[];
  /** Carried along. */
  readonly [other: string]: unknown;
}

/** Counted from 0. Without a row it is one of the column names. */
export interface CellPlace {
  readonly rowIdx?: number | null;
  readonly colIdx?: number | null;
}

export interface CellChange extends CellPlace {
  readonly isHeader?: boolean;
  readonly value: CellValue;
}

const EMPTY: TableData = { columns: [], rows: [[]] };

/**
 * The content of a table. A change gives a new one, which shares with the old one all rows that stay the
 * same: so a table knows what to draw again.
 */
export class TableDataSource {
  constructor(private readonly data: TableData = EMPTY) {}

  colAt(colIdx: number): CellValue {
    return this.data.columns[colIdx] ?? null;
  }

  rowAt(rowIdx?: number | null): readonly CellValue[] | null {
    return isAbsent(rowIdx) ? this.data.columns : (this.data.rows[rowIdx] ?? null);
  }

  cellAt({ rowIdx, colIdx }: CellPlace): CellValue {
    return isAbsent(rowIdx) ? this.colAt(colIdx!) : (this.rowAt(rowIdx)?.[colIdx!] ?? null);
  }

  /** One cell; or all of a row, when no column is named. */
  isEmpty({ rowIdx, colIdx }: CellPlace): boolean {
    if (isAbsent(rowIdx) && isAbsent(colIdx)) {
      throw new Error('TableDataSource::isEmpty - Must provide rowIdx and/or colIdx');
    }
    if (isAbsent(rowIdx) && this.colAt(colIdx!) === null) {
      throw new Error('TableDataSource::isEmpty - Must provide a valid colIdx');
    }
    const row = this.rowAt(rowIdx);
    if (!row) throw new Error('TableDataSource::isEmpty - Must provide a valid rowIdx');
    return (isAbsent(colIdx) ? row : [this.cellAt({ rowIdx, colIdx })]).every(
      value => isAbsent(value) || value === '',
    );
  }

  rows(): TableData['rows'] {
    return this.data.rows;
  }

  columns(): TableData['columns'] {
    return this.data.columns;
  }

  addColumn(name: CellValue = null): TableDataSource {
    const { columns, rows } = this.data;
    return this.with({ columns: [...columns, name], rows: rows.map(row => [...row, null]) });
  }

  removeLastColumn(): TableDataSource {
    const { columns, rows } = this.data;
    if (columns.length === 0) return this.with({});
    const left = columns.length - 1;
    return this.with({
      columns: columns.slice(0, left),
      rows: rows.map(row => row.slice(0, left)),
    });
  }

  addRow(): TableDataSource {
    const { columns, rows } = this.data;
    const { length } = rows[0] ?? columns;
    return this.with({ rows: [...rows, Array.from({ length }, () => null)] });
  }

  removeRow(): TableDataSource {
    return this.with({ rows: this.data.rows.slice(0, -1) });
  }

  updateCell({ rowIdx, colIdx, isHeader, value }: CellChange): TableDataSource {
    const { columns, rows } = this.data;
    if (isHeader) return this.with({ columns: columns.with(colIdx!, value) });
    return this.with({ rows: rows.with(rowIdx!, rows[rowIdx!]!.with(colIdx!, value)) });
  }

  clear(): TableDataSource {
    return new TableDataSource();
  }

  filterRows(
    isWanted: (row: readonly CellValue[], index: number, rows: TableData['rows']) => boolean,
  ): TableDataSource {
    return this.with({ rows: this.data.rows.filter(isWanted) });
  }

  toJSON(): TableData {
    return { ...this.data };
  }

  private with(changes: Partial<TableData>): TableDataSource {
    return new TableDataSource({ ...this.data, ...changes } as TableData);
  }
}

function isAbsent(value: unknown): value is null | undefined {
  return value === null || value === undefined;
}
