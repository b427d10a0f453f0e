import { localized } from 'quenby-exports';
import { DropdownMenu } from 'quenby-component-kit';
import { useEffect, useMemo, useState } from 'react';

interface SortOption {
  readonly id: string;
  readonly name: string;
}

const SORT_ORDER = 'core.lastUsedOrder';
const NEWEST_FIRST = 0;

/** In which order conversations are listed, search results like all others. */
export function SortMenu() {
  const options = useMemo(sortOptions, []);
  const order = useSortOrder();
  const chosen = options.findIndex(({ id }) => id === order);
  const current = chosen === -1 ? NEWEST_FIRST : chosen;
  return (
    <DropdownMenu<SortOption>
      className="thread-search-sort"
      attachment={DropdownMenu.Attachment.RightEdge}
      items={options}
      itemKey={({ id }) => id}
      itemContent={({ name }) => name}
      defaultSelectedIndex={current}
      intitialSelectionItem={options[current]}
      onSelect={({ id }) => void AppEnv.config.set(SORT_ORDER, id)}
    />
  );
}

/** What an id means is up to whoever reads the setting. */
const sortOptions = (): readonly SortOption[] => [
  { id: '1', name: localized('Newest first') },
  { id: '0', name: localized('Oldest first') },
  { id: '2', name: localized('Subject A-Z') },
  { id: '3', name: localized('Subject Z-A') },
];

function useSortOrder(): string | undefined {
  const [order, setOrder] = useState<string | undefined>(() => AppEnv.config.get(SORT_ORDER));
  useEffect(() => {
    const changes = AppEnv.config.onDidChange(SORT_ORDER, ({ newValue }) => setOrder(newValue));
    return () => changes.dispose();
  }, []);
  return order;
}
