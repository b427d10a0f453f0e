import type { Model } from '../flux/models/model';
import { Emitter } from '../utils/emitter';
import { ListSelection } from './list-selection';

/** What all rows that are meant have in common, such as `{ unread: true }`. */
export type RowValues = Readonly<Record<string, unknown>>;

/** Row indexes, both included. */
export interface RetainedRange {
  readonly start: number;
  readonly end: number;
}

/** How far somebody has scrolled: the first row in view, and the pixels of it that are out of view. */
export interface ListPlace {
  readonly row: number;
  readonly offset: number;
}

/**
 * Where a list gets its rows from, and what the person has selected of them. Each source says how it
 * finds the rows; it triggers when they, their number or the selection have changed.
 */
export class ListDataSource<M extends Model = Model> {
  static Empty: typeof EmptyListDataSource;
  static DumbArrayDataSource: typeof DumbArrayDataSource;

  readonly selection: ListSelection<M>;
  /** Where the list is to begin, and where it was when another source took its place. */
  place: ListPlace = { row: 0, offset: 0 };
  private readonly emitter = new Emitter<{ trigger: [change?: any] }>();
  private isCleanedUp = false;

  constructor() {
    this.selection = new ListSelection<M>(this, () => this.trigger());
  }

  /** Returns what ends the listening. */
  listen(callback: (change?: any) => void, bindContext?: object): () => void {
    if (typeof callback !== 'function') {
      throw new Error('ListDataSource: You must pass a function to `listen`');
    }
    if (this.isCleanedUp) {
      throw new Error(
        'ListDataSource: You cannot listen again after removing the last listener. This is an implementation detail.',
      );
    }
    return this.emitter.on('trigger', change => callback.call(bindContext, change));
  }

  trigger(change?: unknown): void {
    this.emitter.emit('trigger', change);
  }

  /** For its owner, when another source takes its place. */
  cleanup(): void {
    this.isCleanedUp = true;
    this.selection.cleanup();
  }

  /** Whether rows have arrived, if only to say that there are none. */
  loaded(): boolean {
    return missing('loaded');
  }

  empty(): boolean {
    return missing('empty');
  }

  /** Nothing for a row that is not held at the moment. */
  get(_index: number): M | null | undefined {
    return missing('get');
  }

  getById(_id: string): M | null | undefined {
    return missing('getById');
  }

  /** Whether a row only stands for others out of sight: keys and menus pass it over. */
  isHeading(_item: M): boolean {
    return false;
  }

  indexOfId(_id: string): number {
    return missing('indexOfId');
  }

  /** May be an estimate that grows as more rows are loaded. */
  count(): number {
    return missing('count');
  }

  itemsCurrentlyInViewMatching(_matches: (item: M) => boolean): M[] {
    return missing('itemsCurrentlyInViewMatching');
  }

  /** From the first one to the other, with both: for ranges of which not all rows are held. */
  itemsBetween(_first: M, _last: M): Promise<readonly M[]> {
    return Promise.resolve([]);
  }

  /** From the beginning of a list of which not all rows are held, those that have these values. */
  firstItems(_count: number, _where?: RowValues): Promise<readonly M[]> {
    return Promise.resolve([]);
  }

  /** The rows that the list wants to be held from now on. */
  setRetainedRange(_range: RetainedRange): void {
    missing('setRetainedRange');
  }
}

function missing(operation: string): never {
  throw new Error(`ListDataSource base class does not implement ${operation}()`);
}

/** While there is nothing to show. */
class EmptyListDataSource extends ListDataSource<any> {
  override loaded = () => true;
  override empty = () => true;
  override get = () => null;
  override getById = () => null;
  override indexOfId = () => -1;
  override count = () => 0;
  override itemsCurrentlyInViewMatching = () => [];
  override setRetainedRange = () => {};
}

/** Rows that are all in memory. */
class DumbArrayDataSource<M extends Model = Model> extends ListDataSource<M> {
  private items: readonly M[] = [];

  setItems(items: readonly M[]): void {
    this.items = items;
    this.trigger();
  }

  override loaded(): boolean {
    return true;
  }

  override empty(): boolean {
    return this.items.length === 0;
  }

  override get(index: number): M | undefined {
    return this.items[index];
  }

  override getById(id: string): M | undefined {
    return this.items.find(item => item.id === id);
  }

  override indexOfId(id: string): number {
    return this.items.findIndex(item => item.id === id);
  }

  override count(): number {
    return this.items.length;
  }

  override itemsCurrentlyInViewMatching(matches: (item: M) => boolean): M[] {
    return this.items.filter(matches);
  }

  override setRetainedRange(): void {}
}

ListDataSource.Empty = EmptyListDataSource;
ListDataSource.DumbArrayDataSource = DumbArrayDataSource;
