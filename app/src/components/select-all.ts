import type { Model } from '../flux/models/model';
import { localized } from '../intl';
import { dialogBridge } from '../platform/dialog-bridge';
import type { ListDataSource, RowValues } from './list-data-source';

/** More would take the memory that the window needs. */
const MOST_SELECTED = 10_000;

interface SelectAllOptions<M extends Model> {
  /** Only rows that have these values. */
  readonly where?: RowValues;
  readonly select?: (items: M[]) => void;
}

/** At once what the list holds, then all others: a large folder takes a moment to read. */
export async function selectAll<M extends Model>(
  source: ListDataSource<M>,
  { where = {}, select = items => source.selection.set(items) }: SelectAllOptions<M> = {},
): Promise<void> {
  const held = source.itemsCurrentlyInViewMatching(item =>
    Object.entries(where).every(([key, value]) => item[key as keyof M] === value),
  );
  select(held);
  const selected = String(source.selection.ids());
  const items = await source.firstItems(MOST_SELECTED + 1, where);
  // The person has gone on.
  if (String(source.selection.ids()) !== selected) return;
  const all = items.slice(0, MOST_SELECTED);
  if (all.length > held.length) select(all);
  if (items.length <= MOST_SELECTED) return;
  await dialogBridge.showMessageBox({
    type: 'info',
    message: localized('Only the first %@ are selected.', MOST_SELECTED.toLocaleString()),
    buttons: [localized('OK')],
    cancelId: 0,
  });
}
