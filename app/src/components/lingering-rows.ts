import type { Model } from '../flux/models/model';

/** A row that has left its list and still shows, until those below it have moved up. */
export interface LingeringRow<M extends Model = any> {
  readonly idx: number;
  readonly item: M;
  /** When it goes, on the clock of `performance.now()`. */
  readonly end: number;
}

/** By index. */
export type LingeringRows<M extends Model = any> = Readonly<Record<number, LingeringRow<M>>>;

const LINGER_MS = 125;
/** With more of them, the list shows something else altogether. */
const MOST_ROWS = 8;

interface Rows<M extends Model> {
  /** What the list has shown so far, from this index on. */
  readonly items: readonly (M | null | undefined)[];
  readonly start: number;
  readonly lingering: LingeringRows<M>;
}

export function lingeringRows<M extends Model>(
  { items, start, lingering }: Rows<M>,
  nextItems: readonly (M | null | undefined)[],
  now: number,
): LingeringRows<M> {
  const isBack = new Set(nextItems.map(item => item?.id));
  const rows: Record<number, LingeringRow<M>> = {};
  for (const row of Object.values(lingering)) {
    if (row.end > now && !isBack.has(row.item.id)) rows[row.idx] = row;
  }
  items.forEach((item, i) => {
    if (item && !isBack.has(item.id)) {
      rows[start + i] = { idx: start + i, item, end: now + LINGER_MS };
    }
  });
  const count = Object.keys(rows).length;
  return count > MOST_ROWS || count >= items.length ? {} : rows;
}

export function withoutGoneRows<M extends Model>(
  rows: LingeringRows<M>,
  now: number,
): LingeringRows<M> {
  const staying = Object.entries(rows).filter(([, { end }]) => end > now);
  return staying.length === Object.keys(rows).length ? rows : Object.fromEntries(staying);
}
