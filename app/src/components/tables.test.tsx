// @vitest-environment jsdom
import { act, useState } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { CommandRegistry } from '../registries/command-registry';
import { EditableTable, type EditableTableProps } from './editable-table';
import type { TableSelection } from './selectable-table';
import { Table } from './table/table';
import { TableDataSource } from './table/table-data-source';

const source = () =>
  new TableDataSource({
    columns: ['Name', 'City'],
    rows: [
      ['Ann', 'Ghent'],
      ['Ben', null],
    ],
  });

describe('the content of a table', () => {
  it('is a new one after each change, which shares what stays the same', () => {
    const before = source();
    const after = before.updateCell({ rowIdx: 0, colIdx: 1, value: 'Lille' });
    expect([before, after].map(one => one.cellAt({ rowIdx: 0, colIdx: 1 }))).toEqual([
      ...['Ghent', 'Lille'],
    ]);
    expect([after.rowAt(1), after.columns()]).toEqual([before.rowAt(1), before.columns()]);
    expect(after.rowAt(1)).toBe(before.rowAt(1));
    expect(after.updateCell({ colIdx: 0, isHeader: true, value: 'Who' }).colAt(0)).toBe('Who');
  });

  it('grows and shrinks', () => {
    const grown = new TableDataSource().addColumn('A').addColumn().addRow();
    expect(grown.toJSON()).toEqual({
      columns: ['A', null],
      rows: [
        [null, null],
        [null, null],
      ],
    });
    expect(grown.removeLastColumn().removeRow().toJSON()).toEqual({
      columns: ['A'],
      rows: [[null]],
    });
    expect(
      source()
        .filterRows(([name]) => name === 'Ben')
        .rows(),
    ).toEqual([['Ben', null]]);
  });

  it.each([
    [{ rowIdx: 1 }, false],
    [{ rowIdx: 1, colIdx: 1 }, true],
    [{ colIdx: 1 }, false],
    [{}, 'TableDataSource::isEmpty - Must provide rowIdx and/or colIdx'],
    [{ colIdx: 5 }, 'TableDataSource::isEmpty - Must provide a valid colIdx'],
    [{ rowIdx: 5 }, 'TableDataSource::isEmpty - Must provide a valid rowIdx'],
  ])('at %j is empty: %s', (place, expected) => {
    const isEmpty = () => source().isEmpty(place);
    if (typeof expected === 'string') expect(isEmpty).toThrow(expected);
    else expect(isEmpty()).toBe(expected);
  });
});

describe('on the screen', () => {
  const asked: unknown[] = [];
  beforeEach(() => {
    asked.length = 0;
    vi.stubGlobal('AppEnv', { commands: new CommandRegistry() });
  });
  afterEach(removeRendered);

  const texts = () =>
    [...document.querySelectorAll('tr.table-row')].map(tr =>
      [...tr.children].map(({ textContent }) => textContent).join('|'),
    );

  it('shows the names of the columns, and numbers', () => {
    render(<Table tableDataSource={source()} displayHeader displayNumbers title="People" />);
    expect(texts()).toEqual(['|Name|City', '1|Ann|Ghent', '2|Ben|']);
    expect(document.querySelector('.umbrine-table')!.getAttribute('title')).toBe('People');
  });

  /** An owner that keeps the selection and the texts. */
  function Owner(more: Partial<EditableTableProps>) {
    const [selection, setSelection] = useState<TableSelection>({ rowIdx: 0, colIdx: 0 });
    const [data, setData] = useState(source);
    return (
      <EditableTable
        displayHeader
        tableDataSource={data}
        selection={selection}
        onSetSelection={setSelection}
        onShiftSelection={({ row = 0, col = 0, key }) =>
          setSelection(({ rowIdx, colIdx }) => ({
            rowIdx: rowIdx! + row,
            colIdx: colIdx + col,
            key,
          }))
        }
        onCellEdited={change => {
          asked.push(change);
          setData(data.updateCell(change));
        }}
        onAddRow={() => asked.push('add row')}
        {...more}
      />
    );
  }
  const fields = () => [...document.querySelectorAll('input')];
  const place = () => fields().indexOf(document.activeElement as HTMLInputElement);
  const press = (key: string, more = {}) =>
    act(() => {
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more });
      document.activeElement!.dispatchEvent(event);
    });

  it('leads from field to field, and tells what was written', () => {
    render(<Owner />);
    act(() => fields()[2]!.focus()); // the first below the names
    fields()[2]!.value = 'Eve';
    press('Tab');
    expect([place(), asked]).toEqual([
      3,
      [{ rowIdx: 0, colIdx: 0, isHeader: false, value: 'Eve' }],
    ]);
    press('Tab'); // to the next row
    expect(place()).toBe(4);
    press('Tab', { shiftKey: true });
    expect(place()).toBe(3);
    press('Enter');
    expect(place()).toBe(5);
    press('Enter');
    expect([place(), asked.at(-1)]).toEqual([5, 'add row']);

    // Whoever leaves the table is not called back by what was written there.
    fields()[5]!.value = 'Bonn';
    act(() => fields()[5]!.blur());
    expect([place(), asked.length]).toEqual([-1, 3]);
  });

  it('ends typing with Escape, and offers columns to owners who can add them', () => {
    const { draw } = render(<Owner />);
    act(() => fields()[2]!.focus());
    press('Escape');
    expect(document.activeElement).toBe(fields()[2]!.parentElement);
    expect(document.querySelector('.column-actions')).toBeNull();
    draw(
      <Owner onAddColumn={() => asked.push('add')} onRemoveColumn={() => asked.push('remove')} />,
    );
    for (const button of document.querySelectorAll('button')) act(() => button.click());
    expect(asked).toEqual(['add', 'remove']);
  });
});
