import { localized } from 'quenby-exports';
import type { ReactNode } from 'react';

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
  return (
    <div className="list-editor">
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
                onClick={() => onChange(items.toSpliced(index, 1))}
              >
                –
              </button>
              {index === rows.length - 1 && (
                <button
                  type="button"
                  className="btn btn-icon"
                  aria-label={localized('Add')}
                  onClick={() => onChange([...items, { ...itemTemplate }])}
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
