import { QuenbyStore } from '../../global/quenby-store';
import { Actions } from '../actions';
import { Model } from '../models/model';
import { AccountStore } from './account-store';
import type { DatabaseChangeRecord } from './database-change-record';
import { DatabaseStore } from './database-store';
import { WorkspaceStore } from './workspace-store';

/** By the name of the collection: what the list shows that it is chosen in. */
type Items = Map<string, Model | null>;

/** A row of the thread list that stands for one message of its thread. */
interface SubRow extends Model {
  readonly __subRowOf?: string;
  readonly __thread?: Model;
}

interface FocusChange {
  /** Whether the focus or the cursor of this collection may have changed. */
  impactsCollection(collection: string): boolean;
}

/**
 * Which item of each collection the person has opened, and where the keyboard's cursor stands in it.
 * Both follow the database: a changed item is held as it is now, and a deleted one no longer.
 */
class FocusedContentStoreClass extends QuenbyStore<[FocusChange]> {
  private readonly focusedItems: Items = new Map();
  private readonly cursors: Items = new Map();
  private readonly focusedUsingClick = new Map<string, boolean>();
  private isCursorEnabled = WorkspaceStore.layoutMode() === 'list';

  constructor() {
    super();
    this.listenTo(AccountStore, this.accountsChanged);
    this.listenTo(WorkspaceStore, this.workspaceChanged);
    this.listenTo(DatabaseStore, this.dataChanged);
    this.listenTo(Actions.setFocus, this.setFocus);
    this.listenTo(Actions.setCursorPosition, this.setCursor);
  }

  /** Null when the focus was taken away, nothing when there has never been any. */
  focused(collection: string): any {
    return this.focusedItems.get(collection);
  }

  focusedId(collection: string): string | undefined {
    return this.focusedItems.get(collection)?.id;
  }

  didFocusUsingClick(collection: string): boolean {
    return this.focusedUsingClick.get(collection) ?? false;
  }

  keyboardCursor(collection: string): any {
    return this.cursors.get(collection);
  }

  keyboardCursorId(collection: string): string | undefined {
    return this.cursors.get(collection)?.id;
  }

  keyboardCursorEnabled(): boolean {
    return this.isCursorEnabled;
  }

  private setFocus(focus: { collection: string; item: Model | null; usingClick?: boolean }) {
    const { collection, usingClick = false } = focus;
    const item = threadOfSubRow(focus.item);
    check('focus()', collection, item);
    const former = this.focusedItems.get(collection);
    if (item ? former?.id === item.id : !former) return;
    this.focusedItems.set(collection, item);
    this.focusedUsingClick.set(collection, usingClick);
    if (item) this.cursors.set(collection, item);
    this.triggerAtNextFrame(collection);
  }

  private setCursor(cursor: { collection: string; item: Model | null }) {
    const { collection } = cursor;
    const item = threadOfSubRow(cursor.item);
    check('focusKeyboard()', collection, item);
    if (item && this.cursors.get(collection)?.id === item.id) return;
    this.cursors.set(collection, item);
    this.triggerAtNextFrame(collection);
  }

  /** In the list layout nothing is open beside the list: there is only the cursor. */
  private workspaceChanged() {
    const isEnabled = WorkspaceStore.layoutMode() === 'list';
    if (isEnabled !== this.isCursorEnabled) {
      this.isCursorEnabled = isEnabled;
      if (isEnabled) {
        for (const [collection, item] of this.focusedItems) {
          if (item) this.cursors.set(collection, item);
        }
        this.focusedItems.clear();
      } else {
        for (const [collection, item] of this.cursors) this.setFocus({ collection, item });
      }
    }
    this.trigger({ impactsCollection: () => true });
  }

  private dataChanged({ objectClass, objects, type }: DatabaseChangeRecord) {
    if (!objectClass) return;
    this.update(item => {
      if (item?.constructor.name !== objectClass) return item;
      const changed = (objects as readonly Model[]).find(({ id }) => id === item.id);
      if (!changed) return item;
      return type === 'unpersist' ? null : changed;
    });
  }

  private accountsChanged() {
    this.update(item => {
      const isGone = item?.accountId && !AccountStore.accountForId(item.accountId);
      return isGone ? undefined : item;
    });
  }

  /** Tells at once when an item became another one; undefined takes it out. */
  private update(change: (item: Model | null) => Model | null | undefined) {
    const changed = new Set<string>();
    for (const items of [this.focusedItems, this.cursors]) {
      for (const [collection, item] of items) {
        const next = change(item);
        if (next === item) continue;
        if (next === undefined) items.delete(collection);
        else items.set(collection, next);
        changed.add(collection);
      }
    }
    if (changed.size > 0) this.trigger({ impactsCollection: name => changed.has(name) });
  }

  private triggerAtNextFrame(changed: string) {
    requestAnimationFrame(() => this.trigger({ impactsCollection: name => name === changed }));
  }
}

export const FocusedContentStore = new FocusedContentStoreClass();

function threadOfSubRow(item: SubRow | null): Model | null {
  return item?.__subRowOf && item.__thread ? item.__thread : (item ?? null);
}

function check(operation: string, collection: string, item: Model | null) {
  if (item && !(item instanceof Model)) throw new Error(`${operation} requires a Model or null`);
  if (!collection) throw new Error(`${operation} requires a collection`);
}
