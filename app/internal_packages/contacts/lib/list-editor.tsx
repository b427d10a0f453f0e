import { localized } from 'quenby-exports';
import { useLayoutEffect, useRef, type ReactNode } from 'react';

export interface ListEditorProps<Entry extends object> {
  readonly items: readonly Entry[];
  /** Shown while there is no other, and added by the button. */
  readonly itemTemplate: Entry;
  readonly children: (item: Entry, onChange: (changes: Partial<Entry>) => void) => ReactNode;
  readonly onChange: (items: readonly Entry[]) => void;
}

/** Entries below each other, which can be added and removed. */
export function ListEditor<Entry extends object>(props: ListEditorProps<Entry>) {
  const { items, itemTemplate, children, onChange } = props;
  const rows = items.length > 0 ? items : [itemTemplate];
  const element = useRef<HTMLDivElement>(null);
  const rowToFill = useRef<number>(null);
  useLayoutEffect(() => {
    if (rowToFill.current === null) return;
    const row = element.current!.children[Math.min(rowToFill.current, rows.length - 1)];
    rowToFill.current = null;
    row?.querySelector('input')?.focus();
  });
  /** The button that was pressed goes, and the focus with it. */
  const replace = (entries: readonly Entry[], index: number) => {
    rowToFill.current = index;
    onChange(entries);
  };
  return (
    <div className="list-editor" ref={element}>
      {rows.map((item, index) => (
        // Entries have no names of their own. With the number, fields of another length are new ones.
        <div className="list-editor-row" key={`${rows.length}-${index}`}>
          <div className="list-editor-fields">
            {children(item, changes => onChange(rows.with(index, { ...item, ...changes })))}
          </div>
          {isBlank(item) ? (
            <span className="list-editor-buttons" />
          ) : (
            <span className="list-editor-buttons">
              <button
                type="button"
                className="btn btn-icon"
                aria-label={localized('Remove')}
                onClick={() => replace(items.toSpliced(index, 1), index)}
              >
                –
              </button>
              {index === rows.length - 1 && (
                <button
                  type="button"
                  className="btn btn-icon"
                  aria-label={localized('Add')}
                  onClick={() => replace([...items, { ...itemTemplate }], items.length)}
                >
                  +
                </button>
              )}
            </span>
          )}
        </div>
      ))}
    </div>
  );
}

/** Whether nothing was filled in, at any depth. */
function isBlank(value: unknown): boolean {
  if (typeof value === 'number') return value <= 0;
  if (typeof value !== 'object' || value === null) return !value;
  return Object.values(value).every(isBlank);
}
