import type { Matcher } from '../flux/attributes/matcher';
import { Model } from '../flux/models/model';
import type { DatabaseChangeRecord } from '../flux/stores/database-change-record';
import { DatabaseStore } from '../flux/stores/database-store';
import { isMessageRowId, threadIdOfRow } from '../utils/message-row-ids';

/** What a selection has to know of the list that it belongs to. */
export interface SelectableRows<M extends Model = Model> {
  get(index: number): M | null | undefined;
  indexOfId(id: string): number;
  isHeading(row: M): boolean;
}

/**
 * The items of a list that the person has selected, the latest last. They follow the database: a
 * changed item is held as it is now, a deleted one is not selected any more.
 */
export class ListSelection<M extends Model = Model> {
  private selected: readonly M[] = [];
  private knownIds: readonly string[] | null = null;
  private readonly stopListening: () => void;

  constructor(
    private readonly rows: SelectableRows<M>,
    private readonly onChange: () => void,
  ) {
    if (!rows) throw new Error('new ListSelection(): You must provide a view.');
    this.stopListening = DatabaseStore.listen(this.followDatabase, this);
  }

  cleanup(): void {
    this.stopListening();
  }

  count(): number {
    return this.selected.length;
  }

  /** The same list until the next change: each row of a list asks for it. */
  ids(): readonly string[] {
    return (this.knownIds ??= this.selected.map(({ id }) => id));
  }

  items(): M[] {
    return [...this.selected];
  }

  /** The item selected last. */
  top(): M | undefined {
    return this.selected.at(-1);
  }

  clear(): void {
    this.set([]);
  }

  set(items: readonly M[]): void {
    if (!items.every(isModel)) throw new Error('set must be called with Models');
    this.replace([...items]);
  }

  toggle(row: M | null | undefined): void {
    if (!row) return;
    if (!isModel(row)) throw new Error('toggle must be called with a Model');
    // What it stands for is out of sight.
    if (this.rows.isHeading(row)) return;
    const item = this.conversationOf(row);
    this.replace(this.has(item) ? this.without([item]) : [...this.selected, item]);
  }

  add(item: M | null | undefined): void {
    if (!item) return;
    if (!isModel(item)) throw new Error('add must be called with a Model');
    if (!this.has(item)) this.replace([...this.selected, item]);
  }

  remove(itemOrItems: M | readonly M[] | null | undefined): void {
    if (!itemOrItems) return;
    const items = [itemOrItems].flat() as M[];
    if (!items.every(isModel)) {
      throw new Error('remove: Must be passed a model or array of models');
    }
    this.replaceIfShorter(this.without(items));
  }

  /** For items that have left the list. */
  removeItemsNotMatching(matchers: readonly Matcher[]): void {
    this.replaceIfShorter(this.selected.filter(item => item.matches(matchers)));
  }

  /** Adds everything between the item selected last and this one, which becomes the last. */
  expandTo(row: M | null | undefined): void {
    if (!row) return;
    if (!isModel(row)) throw new Error('expandTo must be called with a Model');
    const item = this.conversationOf(row);
    const anchor = this.top();
    if (!anchor) return this.replace([item]);

    const start = this.rows.indexOfId(anchor.id);
    const end = this.rows.indexOfId(item.id);
    if (start === -1 || end === -1) return;
    const step = start <= end ? 1 : -1;
    const range: M[] = [];
    for (let index = start; index !== end + step; index += step) {
      const row = this.rows.get(index);
      // Rows far from the visible ones need not be loaded. Messages would count beside their thread.
      if (row && !this.rows.isHeading(row) && !isMessageRowId(row.id)) range.push(row);
    }
    this.replace([...this.without(range), ...range]);
  }

  /** One step of the keyboard's cursor: away from the first item adds one, back takes one out. */
  walk({ current, next }: { readonly current?: M | null; readonly next?: M | null }): void {
    const isNew = ![current, next].some(item => item && this.has(item));
    if (isNew) {
      const start = current ? [...this.selected, current] : this.selected;
      return this.replace(next && next.id !== current?.id ? [...start, next] : start);
    }
    if (next && this.selected.at(-2)?.id === next.id) {
      return this.replace(this.selected.slice(0, -1));
    }
    this.replace(next ? [...this.without([next]), next] : this.selected);
  }

  private followDatabase({ type, objectClass, objects }: DatabaseChangeRecord): void {
    if (this.selected[0]?.ctor.name !== objectClass) return;
    if (type === 'unpersist') this.remove(objects as readonly M[]);
    if (type !== 'persist') return;
    const changed = new Map((objects as readonly M[]).map(object => [object.id, object]));
    if (!this.selected.some(({ id }) => changed.has(id))) return;
    this.replace(this.selected.map(item => changed.get(item.id) ?? item));
  }

  /** The database knows no row of a single message: it would stay selected after its conversation has gone. */
  private conversationOf(row: M): M {
    if (!isMessageRowId(row.id)) return row;
    return this.rows.get(this.rows.indexOfId(threadIdOfRow(row.id))) ?? row;
  }

  private has({ id }: M): boolean {
    return this.ids().includes(id);
  }

  private without(items: readonly M[]): M[] {
    const ids = new Set(items.map(({ id }) => id));
    return this.selected.filter(({ id }) => !ids.has(id));
  }

  private replaceIfShorter(items: readonly M[]): void {
    if (items.length !== this.selected.length) this.replace(items);
  }

  private replace(items: readonly M[]): void {
    this.selected = items;
    this.knownIds = null;
    this.onChange();
  }
}

function isModel(value: unknown): value is Model {
  return value instanceof Model;
}
