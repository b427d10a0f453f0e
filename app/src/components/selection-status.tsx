import type { ListDataSource } from './list-data-source';
import { selectionLabel } from './selection-label';
import { useStores } from './use-stores';

interface SelectionStatusProps {
  readonly dataSource: ListDataSource;
  readonly collection?: string;
}

/** Has screen readers tell how much the next key will act on. By themselves they only name single rows. */
export function SelectionStatus({ dataSource, collection }: SelectionStatusProps) {
  const count = useStores([dataSource], () => dataSource.selection.count());
  return (
    // With nothing selected as well: nobody hears a text that goes.
    <div className="visually-hidden" role="status">
      {selectionLabel(count, collection)}
    </div>
  );
}
