import {
  Component,
  createRef,
  type CSSProperties,
  type HTMLAttributes,
  type MouseEvent,
} from 'react';
import { zoomOfPage } from '../platform/page-zoom';

interface Handle {
  readonly axis: 'horizontal' | 'vertical';
  readonly className: string;
  /** The region's size when the pointer is there. */
  readonly sizeAt: (region: DOMRect, pointer: { readonly pageX: number; pageY: number }) => number;
}

/** The edge at which the region is dragged. */
export const ResizableHandle = {
  Top: {
    axis: 'vertical',
    className: 'flexbox-handle-vertical flexbox-handle-top',
    sizeAt: (region, { pageY }) => region.bottom - pageY,
  },
  Bottom: {
    axis: 'vertical',
    className: 'flexbox-handle-vertical flexbox-handle-bottom',
    sizeAt: (region, { pageY }) => pageY - region.top,
  },
  Left: {
    axis: 'horizontal',
    className: 'flexbox-handle-horizontal flexbox-handle-left',
    sizeAt: (region, { pageX }) => region.right - pageX,
  },
  Right: {
    axis: 'horizontal',
    className: 'flexbox-handle-horizontal flexbox-handle-right',
    sizeAt: (region, { pageX }) => pageX - region.left,
  },
} satisfies Record<string, Handle>;

export interface ResizableRegionProps extends Omit<HTMLAttributes<HTMLDivElement>, 'onResize'> {
  readonly handle?: Handle;
  /** In pixels, or as a length of style sheets. */
  readonly initialWidth?: number | string;
  readonly minWidth?: number;
  readonly maxWidth?: number;
  readonly initialHeight?: number;
  readonly minHeight?: number;
  readonly maxHeight?: number;
  /** Told all the time while somebody drags, and once more at the end. */
  readonly onResize?: (size: number | undefined) => void;
}

interface ResizableRegionState {
  readonly width?: number | string;
  readonly height?: number;
}

const LARGEST = 10_000;

/** A box with an edge that can be dragged. */
export class ResizableRegion extends Component<ResizableRegionProps, ResizableRegionState> {
  static readonly displayName = 'ResizableRegion';
  static readonly Handle = ResizableHandle;
  override state: ResizableRegionState = {
    width: this.props.initialWidth,
    height: this.props.initialHeight,
  };
  private readonly element = createRef<HTMLDivElement>();
  private endDrag: (() => void) | null = null;

  override componentDidUpdate({ initialWidth, initialHeight }: ResizableRegionProps) {
    const { props } = this;
    if (this.handle.axis === 'vertical') {
      if (props.initialHeight !== initialHeight) this.setState({ height: props.initialHeight });
    } else if (props.initialWidth !== initialWidth) {
      this.setState({ width: props.initialWidth });
    }
  }

  override componentWillUnmount() {
    this.endDrag?.();
  }

  override render() {
    const { handle: _, initialWidth: _1, initialHeight: _2, onResize: _3, ...others } = this.props;
    const { minWidth, maxWidth, minHeight, maxHeight, style, children, ...passedOn } = others;
    const { width, height } = this.state;
    const size: CSSProperties =
      this.handle.axis === 'vertical'
        ? { minHeight, maxHeight, width: '100%', ...(height ? { height } : { flex: 1 }) }
        : { minWidth, maxWidth, ...(width ? { width } : { flex: 1 }) };
    return (
      <div {...passedOn} ref={this.element} style={{ ...style, position: 'relative', ...size }}>
        {children}
        <div className={this.handle.className} onMouseDown={event => this.startDrag(event)}>
          <div />
        </div>
      </div>
    );
  }

  private get handle(): Handle {
    return this.props.handle ?? ResizableHandle.Right;
  }

  private startDrag(press: MouseEvent<HTMLDivElement>) {
    if (press.button !== 0) return;
    take(press);
    const region = this.element.current!.getBoundingClientRect();
    const move = (event: globalThis.MouseEvent) => {
      take(event);
      this.resize(this.handle.sizeAt(region, event) / zoomOfPage());
    };
    const release = (event: globalThis.MouseEvent) => {
      if (event.button !== 0) return;
      this.endDrag?.();
      take(event);
      this.report(this.state);
    };
    this.endDrag?.();
    document.addEventListener('mousemove', move);
    document.addEventListener('mouseup', release);
    this.endDrag = () => {
      this.endDrag = null;
      document.removeEventListener('mousemove', move);
      document.removeEventListener('mouseup', release);
    };
  }

  private resize(size: number) {
    const { minWidth, maxWidth, minHeight, maxHeight } = this.props;
    const isVertical = this.handle.axis === 'vertical';
    const [least = 0, most = LARGEST] = isVertical ? [minHeight, maxHeight] : [minWidth, maxWidth];
    const allowed = Math.max(least, Math.min(size, most));
    const next = isVertical ? { height: allowed } : { width: allowed };
    this.setState(next);
    this.report({ ...this.state, ...next });
  }

  private report({ width, height }: ResizableRegionState) {
    // Pressed without being dragged, the edge stays where the window puts it.
    this.props.onResize?.(height ?? (typeof width === 'string' ? undefined : width));
  }
}

function take(event: { stopPropagation(): void; preventDefault(): void }) {
  event.stopPropagation();
  event.preventDefault();
}
