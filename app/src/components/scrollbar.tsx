/*
 * Draws a track with a handle and turns drags and clicks into a new `scrollTop` for the region.
 * The region writes its sizes and offset straight into this component's state, while the track
 * height, the ticks and the dragging flag are kept here. A drag does not move the handle itself:
 * the region scrolls, reports its offset, and the next render places the handle. `dragTo` reverses
 * the formula of `handleGeometry`, so the two have to change together.
 */
import { Component, createRef, type ComponentType, type MouseEvent } from 'react';
import { zoomOfPage } from '../platform/page-zoom';
import { handleGeometry, type ScrollExtent } from './scrollbar-geometry';
import { ScrollbarTicks, type ScrollbarTick } from './scrollbar-ticks';

/** What a scroll bar has to know of its region. */
export interface ScrollState extends ScrollExtent {
  readonly scrolling: boolean;
}

export interface ScrollbarTickProvider {
  scrollbarTicks(): readonly ScrollbarTick[];
  /**
   * The callback is what makes the bar read the ticks. The returned function ends the listening
   * and is called on unmounting.
   */
  listen?(callback: () => void): () => void;
}

/** Shown beside the handle while somebody drags it. */
export type ScrollTooltip = ComponentType<{
  /**
   * In pixels of the content: scrolled to 1000 in a view 500 high, it is 1250.
   */
  readonly viewportCenter: number;
  readonly totalHeight: number;
}>;

export interface ScrollbarProps {
  /**
   * Asked anew at each use. On null, a drag or a click does nothing.
   */
  readonly getScrollRegion: () => { scrollTop: number } | null;
  readonly scrollbarTickProvider?: ScrollbarTickProvider;
  readonly scrollTooltipComponent?: ScrollTooltip;
}

interface ScrollbarState extends ScrollState {
  readonly dragging: boolean;
  readonly trackHeight: number;
  readonly scrollbarTicks: readonly ScrollbarTick[];
}

/** The region tells it how far it has scrolled; dragging and paging tell the region. */
export class Scrollbar extends Component<ScrollbarProps, ScrollbarState> {
  static readonly displayName = 'Scrollbar';
  override state: ScrollbarState = {
    totalHeight: 0,
    viewportHeight: 0,
    viewportScrollTop: 0,
    scrolling: false,
    dragging: false,
    trackHeight: 0,
    scrollbarTicks: [],
  };
  private readonly track = createRef<HTMLDivElement>();
  private readonly handle = createRef<HTMLDivElement>();
  private stopFollowing: (() => void) | undefined;
  /**
   * Set only while the window listeners of a drag are in place; it clears itself when called.
   */
  private endDrag: (() => void) | undefined;

  override componentDidMount() {
    // Observing also reports once at the start, which gives `trackHeight` its first real value.
    const size = new ResizeObserver(([entry]) => {
      const { height } = entry!.contentRect;
      if (height !== this.state.trackHeight) this.setState({ trackHeight: height });
    });
    size.observe(this.track.current!);
    const stopListening = this.props.scrollbarTickProvider?.listen?.(() => this.readTicks());
    this.stopFollowing = () => {
      size.disconnect();
      stopListening?.();
    };
  }

  override componentWillUnmount() {
    // The listeners of a drag sit on the window and would outlive the component.
    this.endDrag?.();
    this.stopFollowing?.();
  }

  override render() {
    const { scrollTooltipComponent: Tooltip } = this.props;
    const { totalHeight, viewportHeight, viewportScrollTop, scrollbarTicks } = this.state;
    const { dragging, scrolling } = this.state;
    const { height, top } = handleGeometry(this.state, this.state.trackHeight);
    // A total of 0 means that no size has arrived yet. Hiding by `visibility` keeps the track's
    // box, so its height is still measured.
    const hasNothingToScroll = totalHeight !== 0 && totalHeight === viewportHeight;
    const classes = [
      'scrollbar-track',
      dragging && 'dragging',
      scrolling && 'scrolling',
      scrollbarTicks.length > 0 && 'with-ticks',
    ];
    // The handle stops its own clicks, because releasing it after a drag also makes a click, which
    // would otherwise reach the track and page the view.
    return (
      <div
        className={classes.filter(Boolean).join(' ')}
        style={{ visibility: hasNothingToScroll ? 'hidden' : undefined }}
      >
        <div className="scrollbar-track-inner" ref={this.track} onClick={this.page}>
          {scrollbarTicks.length > 0 && <ScrollbarTicks ticks={scrollbarTicks} />}
          <div
            className="scrollbar-handle"
            ref={this.handle}
            style={{ height, transform: `translate3d(0, ${top}px, 0)` }}
            onMouseDown={this.startDrag}
            onClick={event => event.stopPropagation()}
          >
            <div className="tooltip">
              {dragging && Tooltip && (
                <Tooltip
                  viewportCenter={viewportScrollTop + viewportHeight / 2}
                  totalHeight={totalHeight}
                />
              )}
            </div>
          </div>
        </div>
      </div>
    );
  }

  private readTicks() {
    const { scrollbarTickProvider: provider } = this.props;
    if (typeof provider?.scrollbarTicks !== 'function') {
      throw new Error('The scrollbarTickProvider must implement `scrollbarTicks`');
    }
    this.setState({ scrollbarTicks: provider.scrollbarTicks() });
  }

  private readonly startDrag = (press: MouseEvent) => {
    press.preventDefault();
    const trackTop = this.track.current!.getBoundingClientRect().top;
    // How far below the handle's top it was gripped. Without it the handle would jump to the
    // pointer at the first move.
    const grip = press.clientY - this.handle.current!.getBoundingClientRect().top;
    const move = (event: globalThis.MouseEvent) => {
      event.preventDefault();
      // Mouse and rect positions are in window pixels; the division brings them to the layout
      // pixels of `trackHeight`.
      this.dragTo((event.clientY - trackTop - grip) / zoomOfPage());
    };
    const release = (event: globalThis.MouseEvent) => {
      event.preventDefault();
      this.endDrag?.();
      this.setState({ dragging: false });
    };
    // Ends a drag whose release never arrived, before its cleanup function is replaced.
    this.endDrag?.();
    // On the window, so that the drag goes on when the pointer leaves the narrow track.
    window.addEventListener('mousemove', move);
    window.addEventListener('mouseup', release);
    this.endDrag = () => {
      window.removeEventListener('mousemove', move);
      window.removeEventListener('mouseup', release);
      this.endDrag = undefined;
    };
    this.setState({ dragging: true });
  };

  private dragTo(trackPosition: number) {
    const { totalHeight, viewportHeight, trackHeight } = this.state;
    const { height } = handleGeometry(this.state, trackHeight);
    const region = this.props.getScrollRegion();
    // A handle that fills the track leaves no way to go, and the division below would be by zero
    // or less.
    if (!region || trackHeight <= height) return;
    // With a total of 5000, a view of 500, a track of 494 and a handle of 48.8072, position 242
    // gives 242 * 4500 / 445.1928, about 2446. Positions beyond the track's ends need no check
    // here, since an element limits its own `scrollTop`.
    region.scrollTop = (trackPosition * (totalHeight - viewportHeight)) / (trackHeight - height);
  }

  /** Towards the place that was clicked. */
  private readonly page = (click: MouseEvent) => {
    const region = this.props.getScrollRegion();
    if (!region) return;
    // Clicks on the handle do not get here, so one that is not above it lies below.
    const isAbove = click.clientY < this.handle.current!.getBoundingClientRect().top;
    region.scrollTop += this.state.viewportHeight * (isAbove ? -1 : 1);
  };
}
