import {
  Component,
  createRef,
  type HTMLAttributes,
  type MouseEvent,
  type PointerEvent,
  type ReactElement,
  type RefObject,
  type UIEvent,
} from 'react';
import { flushSync } from 'react-dom';
import { rectVisibleInRect } from '../flux/models/utils/spans';
import { zoomOfPage } from '../platform/page-zoom';
import {
  Scrollbar,
  type ScrollbarProps,
  type ScrollState,
  type ScrollTooltip,
  type ScrollbarTickProvider,
} from './scrollbar';

/** Where in the view a target ends up. */
export const ScrollPosition = {
  Top: 'Top',
  Bottom: 'Bottom',
  /** Moves as little as possible. */
  Visible: 'Visible',
  Center: 'Center',
  CenterIfInvisible: 'CenterIfInvisible',
} as const;
export type ScrollPosition = (typeof ScrollPosition)[keyof typeof ScrollPosition];

export interface ScrollOptions {
  readonly position?: ScrollPosition;
  /** Waits until the view has stopped changing its height. */
  readonly settle?: boolean;
  /** False when another request has taken this one's place. */
  readonly done?: (completed: boolean) => void;
}

/** A mounted component that can be asked for the element it has rendered. */
export interface ComponentWithRoot {
  readonly rootElement: Element | null;
}

/** In window coordinates. The sides only count for `CenterIfInvisible`. */
export type TargetRect = Pick<DOMRectReadOnly, 'top' | 'height'> & Partial<DOMRectReadOnly>;

export interface ScrollRegionProps extends Omit<HTMLAttributes<HTMLDivElement>, 'onScroll'> {
  readonly onScroll?: (event: UIEvent<HTMLDivElement>) => void;
  readonly onScrollEnd?: () => void;
  readonly onViewportResize?: (rect: DOMRectReadOnly) => void;
  readonly onContentResize?: (rect: DOMRectReadOnly) => void;
  readonly scrollTooltipComponent?: ScrollTooltip;
  readonly scrollbarTickProvider?: ScrollbarTickProvider;
  /** A scroll bar that the caller has put somewhere else. */
  readonly scrollbarRef?: RefObject<Scrollbar | null>;
}

/** Scrolling has ended when nothing has moved for this long. */
const STILL_AFTER_MS = 250;

const FOCUSABLE = 'input, textarea, select, button, a[href], [contenteditable=true], [tabindex]';

interface ScrollRegionState {
  readonly scrolling: boolean;
  /** The content passes under the pointer and takes no notice of it. */
  readonly isWheeled: boolean;
}

/** Scrolls its content up and down, with a scroll bar that shows only when it is needed. */
export class ScrollRegion extends Component<ScrollRegionProps, ScrollRegionState> {
  static readonly displayName = 'ScrollRegion';
  static readonly ScrollPosition = ScrollPosition;
  static readonly Scrollbar = Scrollbar;

  override state = { scrolling: false, isWheeled: false };
  private shared: ScrollState = {
    totalHeight: 0,
    viewportHeight: 0,
    viewportScrollTop: 0,
    scrolling: false,
  };
  private readonly viewport = createRef<HTMLDivElement>();
  private readonly content = createRef<HTMLDivElement>();
  private readonly ownScrollbar = createRef<Scrollbar>();
  private scrollbarElement?: ReactElement<ScrollbarProps>;
  private observers: readonly ResizeObserver[] = [];
  private stillness?: ReturnType<typeof setTimeout>;
  private lastWheelAt = -Infinity;
  private requests = 0;
  private isMounted = false;

  get viewportEl(): HTMLDivElement | null {
    return this.viewport.current;
  }

  get contentEl(): HTMLDivElement | null {
    return this.content.current;
  }

  get scrollTop(): number {
    return this.viewport.current?.scrollTop ?? 0;
  }

  set scrollTop(offset: number) {
    if (this.viewport.current) this.viewport.current.scrollTop = offset;
  }

  scrollTo(target: Element | ComponentWithRoot, options: ScrollOptions = {}): void {
    const node = elementOf(target);
    if (!node) {
      throw new Error(
        'ScrollRegion.scrollTo: requires a DOM node or a component that has one. Maybe you meant scrollToRect?',
      );
    }
    this.request(() => node.getBoundingClientRect(), options);
  }

  scrollToRect(rect: TargetRect, options: ScrollOptions = {}): void {
    if (isNode(rect)) {
      throw new Error('ScrollRegion.scrollToRect: requires a rect. Maybe you meant scrollTo?');
    }
    const { top, height } = rect ?? {};
    if (typeof top !== 'number' || typeof height !== 'number') {
      throw new Error(
        'ScrollRegion.scrollToRect: requires a rect with `top` and `height` attributes.',
      );
    }
    const { left = -Infinity, right = Infinity } = rect;
    this.request(() => ({ top, height, left, right }), options);
  }

  override componentDidMount() {
    this.isMounted = true;
    const viewport = this.viewport.current!;
    const content = this.content.current!;
    this.share({
      viewportScrollTop: 0,
      viewportHeight: viewport.clientHeight,
      totalHeight: content.clientHeight,
    });
    this.observers = [
      observeSize(viewport, rect => {
        if (rect.height === this.shared.viewportHeight) return;
        this.share({ viewportHeight: rect.height });
        this.props.onViewportResize?.(rect);
      }),
      observeSize(content, rect => {
        if (rect.height === this.shared.totalHeight) return;
        this.share({ totalHeight: content.clientHeight });
        this.props.onContentResize?.(rect);
      }),
    ];
  }

  override componentDidUpdate({ scrollbarRef }: ScrollRegionProps) {
    if (scrollbarRef !== this.props.scrollbarRef) this.share(this.shared);
  }

  override componentWillUnmount() {
    this.isMounted = false;
    clearTimeout(this.stillness);
    for (const observer of this.observers) observer.disconnect();
  }

  override render() {
    const { onScroll: _, onScrollEnd: _1, onContentResize: _2, ...props } = this.props;
    const { onViewportResize: _3, scrollTooltipComponent: _4, ...others } = props;
    const { scrollbarTickProvider: _5, scrollbarRef, className, children, ...passedOn } = others;
    const { scrolling, isWheeled } = this.state;
    const classes = [
      className,
      'scroll-region',
      scrolling && 'scrolling',
      scrolling && isWheeled && 'wheeled',
    ];
    return (
      <div {...passedOn} className={classes.filter(Boolean).join(' ')}>
        {!scrollbarRef && this.scrollbar()}
        <div
          className="scroll-region-content"
          ref={this.viewport}
          onScroll={this.follow}
          onWheel={event => (this.lastWheelAt = event.timeStamp)}
          onMouseMove={this.point}
          onPointerDown={this.press}
        >
          <div className="scroll-region-content-inner" ref={this.content}>
            {children}
          </div>
        </div>
      </div>
    );
  }

  /** The same element each time, so that the bar is not drawn again whenever the content is. */
  private scrollbar(): ReactElement {
    const { scrollTooltipComponent, scrollbarTickProvider } = this.props;
    if (this.scrollbarElement?.props.scrollTooltipComponent !== scrollTooltipComponent) {
      this.scrollbarElement = undefined;
    }
    return (this.scrollbarElement ??= (
      <Scrollbar
        ref={this.ownScrollbar}
        getScrollRegion={() => this}
        scrollTooltipComponent={scrollTooltipComponent}
        scrollbarTickProvider={scrollbarTickProvider}
      />
    ));
  }

  private readonly follow = (event: UIEvent<HTMLDivElement>) => {
    if (event.target !== this.viewport.current) return;
    // A view that moves by itself, to a new composer for instance, may be clicked at that moment.
    const isWheeled = event.timeStamp - this.lastWheelAt < STILL_AFTER_MS;
    if (isWheeled !== this.state.isWheeled) this.setState({ isWheeled });
    this.share({ scrolling: true, viewportScrollTop: this.scrollTop });
    this.props.onScroll?.(event);
    clearTimeout(this.stillness);
    this.stillness = setTimeout(() => {
      this.share({ scrolling: false });
      this.props.onScrollEnd?.();
    }, STILL_AFTER_MS);
  };

  /** Whoever moves the pointer wants to press something. At once: in a busy window the press comes next. */
  private readonly point = ({ movementX, movementY }: MouseEvent) => {
    if (this.state.isWheeled && (movementX || movementY)) this.noticePointer();
  };

  /** A press right after the wheel has fallen through the content. What lies there gets the click all the same. */
  private readonly press = (event: PointerEvent) => {
    if (!this.state.isWheeled || event.target !== this.viewport.current) return;
    this.noticePointer();
    const pressed = document.elementFromPoint(event.clientX, event.clientY);
    if (!pressed || !this.content.current!.contains(pressed)) return;
    pressed.setPointerCapture(event.pointerId);
    // Else the view would take the focus, and the next keys would not go into a field that was clicked.
    event.preventDefault();
    pressed.closest<HTMLElement>(FOCUSABLE)?.focus({ preventScroll: true });
  };

  private noticePointer() {
    this.lastWheelAt = -Infinity;
    flushSync(() => this.setState({ isWheeled: false }));
  }

  private share(change: Partial<ScrollState>) {
    this.shared = { ...this.shared, ...change };
    const { scrolling } = this.shared;
    if (scrolling !== this.state.scrolling) this.setState({ scrolling });
    const { scrollbarRef } = this.props;
    const scrollbar = (scrollbarRef ?? this.ownScrollbar).current;
    if (scrollbar) {
      scrollbar.setState(change as ScrollState);
    } else {
      // One that the caller has put behind this region is mounted after it.
      requestAnimationFrame(() => {
        if (this.isMounted) scrollbarRef?.current?.setState(this.shared);
      });
    }
  }

  private request(targetRect: () => Omit<TargetRect, 'bottom'>, options: ScrollOptions) {
    requestAnimationFrame(() => {
      this.requests += 1;
      const number = this.requests;
      const scroll = () => {
        const isCurrent = number === this.requests && this.viewport.current !== null;
        if (isCurrent) this.moveTo(targetRect(), options.position ?? ScrollPosition.Visible);
        options.done?.(isCurrent);
      };
      if (options.settle) this.whenSettled(scroll);
      else scroll();
    });
  }

  private whenSettled(act: () => void, formerHeight = -1) {
    const viewport = this.viewport.current;
    if (!viewport) return;
    const height = viewport.clientHeight;
    if (height === formerHeight) act();
    else requestAnimationFrame(() => this.whenSettled(act, height));
  }

  private moveTo(rect: Omit<TargetRect, 'bottom'>, position: ScrollPosition) {
    const drawn = this.viewport.current!.getBoundingClientRect();
    const { scrollTop } = this;
    const zoom = zoomOfPage();
    const viewHeight = drawn.height / zoom;
    const height = rect.height / zoom;
    const top = (rect.top - drawn.top) / zoom + scrollTop;
    const bottom = top + height;
    const centered = top - (viewHeight - height) / 2;
    if (position === ScrollPosition.Top) this.scrollTop = top;
    if (position === ScrollPosition.Bottom) this.scrollTop = bottom - viewHeight;
    if (position === ScrollPosition.Center) this.scrollTop = centered;
    if (position === ScrollPosition.CenterIfInvisible) {
      const { left = -Infinity, right = Infinity } = rect;
      const band = {
        left: drawn.left,
        right: drawn.right,
        top: scrollTop,
        bottom: scrollTop + viewHeight,
      };
      if (!rectVisibleInRect(band, { left, right, top, bottom })) this.scrollTop = centered;
    }
    if (position === ScrollPosition.Visible) {
      const below = bottom - (viewHeight + scrollTop);
      const above = scrollTop - top;
      if (below >= 0) this.scrollTop += below;
      else if (above >= 0) this.scrollTop -= above;
    }
  }
}

function observeSize(element: Element, onChange: (rect: DOMRectReadOnly) => void): ResizeObserver {
  const observer = new ResizeObserver(([entry]) => onChange(entry!.contentRect));
  observer.observe(element);
  return observer;
}

/** By its kind and not by its class: elements of a message's frame have other classes. */
function isNode(value: unknown): value is Element {
  return typeof (value as Partial<Node> | null)?.nodeType === 'number';
}

function elementOf(target: Element | ComponentWithRoot): Element | null {
  return isNode(target) ? target : ((target as ComponentWithRoot | null)?.rootElement ?? null);
}
