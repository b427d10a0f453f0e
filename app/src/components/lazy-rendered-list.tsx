import { Component, type ComponentType, type ElementType, type UIEvent } from 'react';

export interface LazyRenderedListProps<Item = any> {
  readonly items: readonly Item[];
  readonly ItemRenderer: ComponentType<{ readonly item: Item; readonly idx: number }>;
  /** In pixels; all rows are alike. */
  readonly itemHeight?: number;
  readonly containerHeight?: number;
  /** The elements that take the place of the rows that are not drawn. */
  readonly BufferTag?: ElementType;
  /** The element that scrolls. */
  readonly RootRenderer?: ElementType;
}

interface Window {
  readonly start: number;
  /** Not included. */
  readonly end: number;
}

const DEFAULTS = { items: [], itemHeight: 30, containerHeight: 150 };

/** A long list of rows of one height, all of them in memory, of which only the near ones are drawn. */
export class LazyRenderedList extends Component<LazyRenderedListProps, Window> {
  static readonly displayName = 'LazyRenderedList';
  static readonly defaultProps = DEFAULTS;
  override state = windowAt(0, this.props);
  private scrollTop = 0;

  override componentDidUpdate({ items, itemHeight, containerHeight }: LazyRenderedListProps) {
    const { props } = this;
    if (
      props.items !== items ||
      props.itemHeight !== itemHeight ||
      props.containerHeight !== containerHeight
    ) {
      this.moveTo(this.scrollTop);
    }
  }

  override render() {
    const { items, itemHeight = DEFAULTS.itemHeight, containerHeight, ItemRenderer } = this.props;
    const { BufferTag = 'div', RootRenderer = 'div' } = this.props;
    const { start, end } = this.state;
    const below = (items.length - end) * itemHeight;
    return (
      <RootRenderer
        style={{ height: containerHeight, overflowX: 'hidden', overflowY: 'auto' }}
        onScroll={(event: UIEvent) => this.moveTo(event.currentTarget.scrollTop)}
      >
        <BufferTag key="lazy-top" style={{ height: start * itemHeight }} />
        {items.slice(start, end).map((item, i) => (
          <ItemRenderer key={`item-${start + i}`} item={item} idx={start + i} />
        ))}
        <BufferTag key="lazy-bottom" style={{ height: below > 0 ? below : undefined }} />
      </RootRenderer>
    );
  }

  private moveTo(scrollTop: number) {
    this.scrollTop = scrollTop;
    const { start, end } = windowAt(scrollTop, this.props);
    if (start !== this.state.start || end !== this.state.end) this.setState({ start, end });
  }
}

/** Two bodies above the top of the view, and one below its end. */
export function windowAt(
  scrollTop: number,
  {
    items,
    itemHeight = DEFAULTS.itemHeight,
    containerHeight = DEFAULTS.containerHeight,
  }: Pick<LazyRenderedListProps, 'items' | 'itemHeight' | 'containerHeight'>,
): Window {
  const perBody = Math.floor(containerHeight / itemHeight);
  const start = Math.max(0, Math.floor(scrollTop / itemHeight) - 2 * perBody);
  return { start, end: Math.max(2, Math.min(start + 4 * perBody, items.length)) };
}
