import type { ReactNode } from 'react';
import type { Model } from '../flux/models/model';

export interface ColumnOptions<M extends Model = any> {
  /** Unique within a list. The cells get the class `list-column-<name>`. */
  readonly name: string;
  /** What the cell of an item shows. */
  readonly resolver: (item: M, row: unknown) => ReactNode;
  /** The share of the free width that it takes. */
  readonly flex?: number;
  /** In pixels. With neither, it is as wide as its content. */
  readonly width?: number;
}

/** One column of a list. */
export class ListTabularColumn<M extends Model = any> implements ColumnOptions<M> {
  readonly name: string;
  readonly resolver: ColumnOptions<M>['resolver'];
  readonly flex?: number;
  readonly width?: number;

  constructor({ name, resolver, flex, width }: ColumnOptions<M>) {
    this.name = name;
    this.resolver = resolver;
    this.flex = flex;
    this.width = width;
  }
}
