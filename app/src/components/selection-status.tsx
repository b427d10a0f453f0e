import { useRef } from 'react';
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
  const hasBegun = useRef(false);
  hasBegun.current ||= count > 0;
  return (
    <div className="visually-hidden" role="status">
      {/* From then on also when nothing is selected: nobody hears a text that goes. */}
      {hasBegun.current && selectionLabel(count, collection)}
    </div>
  );
}
