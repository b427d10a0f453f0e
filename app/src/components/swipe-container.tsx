import { Component, createRef, type HTMLAttributes, type WheelEvent } from 'react';
import { zoomOfPage } from '../platform/page-zoom';
import { isSwipeInverted } from './swipe-direction';
import { springProgress } from './swipe-spring';

/**
 * What a swipe does. An action calls `done` when it is over, and says whether the row is about to
 * leave the list.
 */
export interface SwipeActions {
  readonly onSwipeRight?: (done: SwipeDone) => void;
  readonly onSwipeLeft?: (done: SwipeDone) => void;
  /** On what the moving row uncovers. */
  readonly onSwipeRightClass?: string | (() => string | null | undefined);
  readonly onSwipeLeftClass?: string | (() => string | null | undefined);
  /** A row that was out has been sent back. */
  readonly onSwipeCenter?: () => void;
  readonly shouldEnableSwipe?: () => boolean;
}

export type SwipeDone = (rowWillDisappear?: boolean) => void;

export interface SwipeContainerProps extends SwipeActions, HTMLAttributes<HTMLDivElement> {}

interface SwipeContainerState {
  /** How far the row is off its place, in pixels to the right. */
  readonly currentX: number;
  /** Where it is going: back to 0, or out to one side. */
  readonly targetX: number;
  /** Where it was when it was let go. */
  readonly lastDragX: number;
  readonly settleStartTime: number;
}

/** What a gesture goes through; the row springs to its target while it settles. */
type Phase = 'none' | 'gesture-starting' | 'gesture-confirmed' | 'settling';

interface Point {
  readonly x: number;
  readonly y: number;
}

const SETTLE_MS = 1400;
/** A row let go beyond this goes all the way. */
const THRESHOLD = 110;
/** Per event, in pixels. Slower movements may still turn out to be scrolling. */
const CONFIRMING_VELOCITY = 3;
/** A row that was let go moves on as far as this many events would have taken it. */
const MOMENTUM = 5;
const LEAST_WHEEL_RATIO = 1.3;
const LARGEST_TOUCH_RATIO = 0.3;
/** The action runs when the row has covered this share of its way. */
const ACTING_SHARE = 0.8;
/** A row that leaves the list is out of sight by then. */
const RETURN_AFTER_MS = 550;

/** Lets the person push a row aside, by touch pad or finger, to do something with it. */
export class SwipeContainer extends Component<SwipeContainerProps, SwipeContainerState> {
  static readonly displayName = 'SwipeContainer';
  override state: SwipeContainerState = {
    currentX: 0,
    targetX: 0,
    lastDragX: 0,
    settleStartTime: 0,
  };
  private readonly element = createRef<HTMLDivElement>();
  private phase: Phase = 'none';
  private isTracking = false;
  private initialTargetX = 0;
  /** The row's width, as soon as somebody moves it. */
  private fullDistance: number | null = null;
  private isEnabled: boolean | null = null;
  private hasActed = false;
  private touch: { readonly id: number; readonly start: Point; last: Point } | null = null;
  private isMounted = false;

  override componentDidMount() {
    this.isMounted = true;
    window.addEventListener('gesture-scroll-begin', this.beginGesture);
    window.addEventListener('gesture-scroll-end', this.endGesture);
    // React's own listener could not keep the list from scrolling.
    this.element.current!.addEventListener('touchmove', this.moveTouch, { passive: false });
  }

  override componentDidUpdate(former: SwipeContainerProps) {
    const { onSwipeLeft, onSwipeRight, shouldEnableSwipe } = this.props;
    if (
      former.onSwipeLeft !== onSwipeLeft ||
      former.onSwipeRight !== onSwipeRight ||
      former.shouldEnableSwipe !== shouldEnableSwipe
    ) {
      this.isEnabled = null;
    }
    if (this.phase === 'settling') requestAnimationFrame(this.settle);
  }

  override componentWillUnmount() {
    this.isMounted = false;
    this.phase = 'none';
    window.removeEventListener('gesture-scroll-begin', this.beginGesture);
    window.removeEventListener('gesture-scroll-end', this.endGesture);
    this.element.current!.removeEventListener('touchmove', this.moveTouch);
  }

  override render() {
    const { onSwipeLeft: _, onSwipeRight: _1, onSwipeCenter: _2, ...props } = this.props;
    const { shouldEnableSwipe: _3, onSwipeLeftClass: _4, onSwipeRightClass: _5, ...others } = props;
    const { children, style, ...passedOn } = others;
    const { currentX } = this.state;
    // A row at rest needs no layer of its own, and its letters are sharper without one.
    const transform = currentX === 0 ? undefined : `translate3d(${currentX}px, 0, 0)`;
    return (
      <div
        {...passedOn}
        ref={this.element}
        style={{ touchAction: 'manipulation', ...style }}
        onWheel={this.moveByWheel}
        onTouchStart={this.startTouch}
        onTouchEnd={this.endTouch}
        onTouchCancel={this.endTouch}
      >
        {this.backing()}
        <div style={{ transform }}>{children}</div>
      </div>
    );
  }

  /** Fills what the moving row uncovers, and one pixel more. */
  private backing() {
    const { currentX, targetX } = this.state;
    const { onSwipeLeftClass, onSwipeRightClass } = this.props;
    const side = Math.sign(currentX);
    const position = { position: 'absolute', top: 0, bottom: 0 } as const;
    if (side === 0 || side * this.initialTargetX < 0) {
      return <div aria-hidden className="swipe-backing" style={position} />;
    }
    const action = side < 0 ? onSwipeLeftClass : onSwipeRightClass;
    const classes = [
      'swipe-backing',
      typeof action === 'function' ? action() : action,
      side * targetX > 0 && 'confirmed',
    ];
    return (
      <div
        aria-hidden
        className={classes.filter(Boolean).join(' ')}
        style={{
          ...position,
          [side < 0 ? 'right' : 'left']: 0,
          width: Math.abs(currentX) + 1,
        }}
      />
    );
  }

  private readonly beginGesture = () => {
    this.isTracking = true;
    this.initialTargetX = this.state.targetX;
    // Lists do not draw a row again when only its functions have changed.
    this.isEnabled = null;
  };

  private readonly endGesture = () => {
    this.isTracking = false;
    if (this.phase !== 'gesture-starting' && this.phase !== 'gesture-confirmed') return;
    this.phase = 'settling';
    this.hasActed = false;
    this.setState({ settleStartTime: performance.now() });
  };

  private readonly moveByWheel = ({ deltaX, deltaY }: WheelEvent) => {
    const ratio = Math.abs(deltaX / (deltaY || 1));
    if (this.phase !== 'gesture-confirmed' && ratio < LEAST_WHEEL_RATIO) return;
    this.drag((deltaX / 3) * (isSwipeInverted() ? -1 : 1));
  };

  private readonly startTouch = (event: { readonly targetTouches: React.TouchList }) => {
    const touch = event.targetTouches[0];
    if (this.touch || !touch) return;
    const point = pointOf(touch);
    this.touch = { id: touch.identifier, start: point, last: point };
    this.beginGesture();
  };

  private readonly moveTouch = (event: TouchEvent) => {
    const { touch } = this;
    if (touch && event.touches.length > 1) return this.giveUpTouch();
    const moved =
      touch && [...event.changedTouches].find(({ identifier }) => identifier === touch.id);
    if (!touch || !moved) return;
    const point = pointOf(moved);
    const width = Math.abs(point.x - touch.start.x);
    const height = Math.abs(point.y - touch.start.y);
    if (this.phase !== 'gesture-confirmed' && height / (width || 1) > LARGEST_TOUCH_RATIO) return;
    const velocity = (point.x - touch.last.x) / zoomOfPage();
    touch.last = point;
    this.drag(velocity);
    if ((this.phase as Phase) === 'gesture-confirmed') event.preventDefault();
  };

  /** Two fingers enlarge the page. The row goes back to where it was. */
  private giveUpTouch() {
    this.touch = null;
    this.setState({ targetX: this.initialTargetX });
    this.endGesture();
  }

  private readonly endTouch = (event: { readonly changedTouches: React.TouchList }) => {
    const { touch } = this;
    const touches = Array.from(event.changedTouches as ArrayLike<React.Touch>);
    if (!touch || !touches.some(({ identifier }) => identifier === touch.id)) return;
    this.touch = null;
    this.endGesture();
  };

  private drag(velocity: number) {
    if (!this.isTracking || !(this.isEnabled ??= this.canBeSwiped())) return;
    if (this.phase === 'settling' || Math.abs(velocity) > CONFIRMING_VELOCITY) {
      this.phase = 'gesture-confirmed';
    } else if (this.phase === 'none') {
      this.phase = 'gesture-starting';
    }
    const full = (this.fullDistance ??= this.element.current!.clientWidth);
    const within = (x: number) => Math.max(-full, Math.min(x, full));
    // Several events can arrive before the row is drawn again.
    this.setState(({ currentX: formerX }) => {
      const currentX = within(formerX + velocity);
      const targetX = this.targetFor(within(formerX + MOMENTUM * velocity), full);
      return { currentX, targetX, lastDragX: currentX };
    });
  }

  /** Where the row goes if it is let go now. */
  private targetFor(estimate: number, full: number): number {
    const { onSwipeLeft, onSwipeRight } = this.props;
    if (this.initialTargetX !== 0) {
      const isStillOut = full - Math.abs(estimate) < THRESHOLD;
      return isStillOut ? Math.sign(this.initialTargetX) * full : 0;
    }
    if (onSwipeRight && estimate > THRESHOLD) return full;
    if (onSwipeLeft && estimate < -THRESHOLD) return -full;
    return 0;
  }

  private readonly settle = () => {
    if (this.phase !== 'settling') return;
    const { targetX, lastDragX, settleStartTime } = this.state;
    const time = (performance.now() - settleStartTime) / SETTLE_MS;
    const currentX = lastDragX + springProgress(time) * (targetX - lastDragX);
    const isFarEnough = Math.abs(currentX) / Math.abs(targetX) > ACTING_SHARE;
    if (isFarEnough && !this.hasActed && targetX !== this.initialTargetX) {
      this.hasActed = true;
      this.act(targetX);
    }
    if (time < 1) {
      this.setState({ currentX });
    } else {
      this.phase = 'none';
      this.fullDistance = null;
      this.setState({ currentX: targetX });
    }
  };

  private act(targetX: number) {
    const { onSwipeLeft, onSwipeRight, onSwipeCenter } = this.props;
    if (targetX > 0) onSwipeRight?.(this.comeBack);
    else if (targetX < 0) onSwipeLeft?.(this.comeBack);
    else onSwipeCenter?.();
  }

  private readonly comeBack: SwipeDone = rowWillDisappear => {
    setTimeout(
      () => {
        if (!this.isMounted) return;
        this.phase = 'settling';
        this.setState(({ currentX }) => ({
          targetX: 0,
          lastDragX: currentX,
          settleStartTime: performance.now(),
        }));
      },
      rowWillDisappear ? RETURN_AFTER_MS : 0,
    );
  };

  private canBeSwiped(): boolean {
    // A finger moves an enlarged page about.
    if (visualViewport!.scale > 1) return false;
    const { onSwipeLeft, onSwipeRight, shouldEnableSwipe } = this.props;
    return Boolean(onSwipeLeft || onSwipeRight) && (shouldEnableSwipe?.() ?? true);
  }
}

function pointOf({
  clientX,
  clientY,
}: {
  readonly clientX: number;
  readonly clientY: number;
}): Point {
  return { x: clientX, y: clientY };
}
