import {
  Component,
  createRef,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react';
import { flushSync } from 'react-dom';
import { Actions } from '../flux/actions';
import { isEqual } from '../flux/models/utils/equality';
import { isComposing } from '../platform/composing-keys';
import { isMessageBoxOpen } from '../platform/message-box';
import { unzoomed } from '../platform/page-zoom';
import { mayDiscardChanges } from '../services/discarded-changes';
import { AutoFocuses } from './decorators/auto-focuses';
import { compose } from './decorators/compose';
import { keepTabInside } from './focusable-elements';
import {
  adjustedPlacement,
  isBesideOrigin,
  isInWindow,
  overflowOf,
  placementInside,
  stylesFor,
  type Direction,
  type Placement,
  type Rectangle,
} from './popover-placement';

export interface FixedPopoverProps {
  /** What it points at. */
  readonly originRect: Rectangle;
  readonly direction: Direction;
  /** Taken before the opposite one, where there is no room. */
  readonly fallbackDirection?: Direction;
  /** Whether it also goes when the focus goes nowhere, such as to another program. */
  readonly closeOnAppBlur?: boolean;
  readonly children?: ReactNode;
}

interface WithFocus extends FixedPopoverProps {
  readonly focusElementWithTabIndex?: () => void;
}

interface PopoverState extends Placement {
  /** It is measured first. */
  readonly visible: boolean;
}

const MOST_ADJUSTMENTS = 2;

/** A panel beside a part of the window, with a pointer towards it. */
class Popover extends Component<WithFocus, PopoverState> {
  static readonly displayName = 'FixedPopover';
  static readonly Directions = { Up: 'up', Down: 'down', Left: 'left', Right: 'right' } as const;
  override state: PopoverState = {
    direction: this.props.direction,
    offset: {},
    visible: false,
  };
  private readonly wrapper = createRef<HTMLDivElement>();
  private readonly panel = createRef<HTMLDivElement>();
  private fallbackDirection = this.props.fallbackDirection;
  private adjustmentCount = 0;
  private measuring: ReturnType<typeof setTimeout> | undefined;
  private focusing: ReturnType<typeof setTimeout> | undefined;
  private readonly windowWidth = innerWidth;
  private readonly growth = new ResizeObserver(() => this.keepInside());

  override componentDidMount() {
    window.addEventListener('resize', this.windowResized);
    this.growth.observe(this.panel.current!);
    // Not later: the next key, which may come at once, is already for the popover.
    this.measure();
  }

  /** Measuring ends with an update that changes nothing. */
  override shouldComponentUpdate(props: WithFocus, state: PopoverState) {
    const { children, ...others } = props;
    const { children: formerChildren, ...formerOthers } = this.props;
    return (
      children !== formerChildren || !isEqual(state, this.state) || !isEqual(others, formerOthers)
    );
  }

  override componentDidUpdate(
    { direction, fallbackDirection }: WithFocus,
    { visible: wasVisible }: PopoverState,
  ) {
    const { props } = this;
    // Nothing that is hidden can take the focus.
    if (this.state.visible && !wasVisible) props.focusElementWithTabIndex?.();
    if (props.fallbackDirection !== fallbackDirection) {
      this.fallbackDirection = props.fallbackDirection;
    }
    if (props.direction !== direction) this.setState({ direction: props.direction });
    if (this.state.visible) this.measureSoon();
    else this.measure();
  }

  override componentWillUnmount() {
    window.removeEventListener('resize', this.windowResized);
    this.growth.disconnect();
    clearTimeout(this.measuring);
    clearTimeout(this.focusing);
  }

  override render() {
    const { originRect, children } = this.props;
    const { top, left, width, height } = originRect;
    const styles = stylesFor(this.state, originRect);
    return (
      <div ref={this.wrapper}>
        <div
          className="fixed-popover-blur-trap"
          style={{ top, left, width, height }}
          onMouseDown={pressOrigin}
        />
        <div
          className={`fixed-popover-container${this.state.visible ? ' popout' : ''}`}
          style={styles.container}
          onKeyDown={pressKey}
          onBlur={event => this.closeOnBlur(event)}
          onAnimationEnd={() => this.focusSoon()}
        >
          <div
            ref={this.panel}
            className="fixed-popover"
            style={styles.panel}
            // A press on a blank spot must not send the focus out of the popover. Only from then on: it
            // would otherwise take the focus from its content.
            onMouseDown={({ currentTarget }) => (currentTarget.tabIndex = -1)}
          >
            {children}
          </div>
          {isBesideOrigin(this.state) && (
            <>
              <div className="fixed-popover-pointer" style={styles.pointer} />
              <div className="fixed-popover-pointer shadow" style={styles.pointer} />
            </>
          )}
        </div>
      </div>
    );
  }

  private measureSoon() {
    clearTimeout(this.measuring);
    this.measuring = setTimeout(() => this.measure());
  }

  private measure() {
    const overflow = overflowOf(unzoomed(this.panel.current!.getBoundingClientRect()));
    if (isInWindow(overflow)) {
      this.show();
      return;
    }
    if (this.adjustmentCount > MOST_ADJUSTMENTS) {
      // On a telephone there may be no room on any side of the origin: then it lies over it.
      if (!this.state.visible) this.show(placementInside(this.state, overflow));
      return;
    }
    if (this.adjustmentCount === MOST_ADJUSTMENTS) {
      this.adjustmentCount += 1;
      // Also when it is there already, which is no update.
      this.setState({ direction: this.props.direction, offset: {} }, () => this.measure());
      return;
    }
    const { fallbackDirection } = this;
    this.fallbackDirection = undefined;
    this.adjustmentCount += 1;
    this.setState(
      fallbackDirection
        ? { direction: fallbackDirection, offset: {} }
        : adjustedPlacement(this.state.direction, overflow),
    );
  }

  /** The content may become a form, or show more. */
  private keepInside() {
    if (!this.state.visible) return;
    const overflow = overflowOf(unzoomed(this.panel.current!.getBoundingClientRect()));
    if (isInWindow(overflow)) return;
    // At once, or it would be seen outside for a moment.
    flushSync(() => this.setState(state => placementInside(state, overflow)));
  }

  private show(placement?: Placement) {
    this.setState({ ...(placement ?? this.state), visible: true });
  }

  /** Unless it is there already: the content may have come late. */
  private focusSoon() {
    clearTimeout(this.focusing);
    this.focusing = setTimeout(() => this.props.focusElementWithTabIndex?.());
  }

  private readonly windowResized = () => {
    // The keyboard of a telephone comes for the popover's own field, and some browsers make room for it.
    const isForKeyboard =
      innerWidth === this.windowWidth && matchMedia('(pointer: coarse)').matches;
    if (isForKeyboard || holdsUnsavedForm(this.wrapper.current!)) this.keepInside();
    else close();
  };

  private closeOnBlur({ relatedTarget }: FocusEvent) {
    const { closeOnAppBlur = true } = this.props;
    // A look at what lies beside it must not cost what was typed, nor must a question of its own.
    if (holdsUnsavedForm(this.wrapper.current!) || isMessageBoxOpen()) return;
    // A menu that was opened in the popover gives the focus back.
    if ((relatedTarget as Element | null)?.closest('.quenby-context-menu')) return;
    if (relatedTarget ? !this.wrapper.current!.contains(relatedTarget) : closeOnAppBlur) close();
  }
}

const close = () => Actions.closePopover();

/** A form says so by `data-unsaved`. Only its own buttons close it then, or somebody who is asked first. */
export const holdsUnsavedForm = (place: ParentNode) =>
  place.querySelector('.fixed-popover [data-unsaved]') !== null;

function pressOrigin(event: MouseEvent) {
  // The focus would go nowhere, and with it Escape.
  event.preventDefault();
  if (!holdsUnsavedForm(document)) close();
}

function pressKey(event: KeyboardEvent<HTMLElement>) {
  // Outside it would close the popover, often before the person has come to what it offers.
  if (event.key === 'Tab' && !event.defaultPrevented) keepTabInside(event.currentTarget, event);
  // The key may belong to the text that is being composed.
  if (event.key !== 'Escape' || isComposing(event.nativeEvent)) return;
  // The key would also close the sheet below.
  event.stopPropagation();
  if (!holdsUnsavedForm(event.currentTarget)) {
    close();
    return;
  }
  // Chromium would close the question with the same key.
  event.preventDefault();
  void mayDiscardChanges().then(mayDiscard => mayDiscard && close());
}

export const FixedPopover = Object.assign(compose(Popover, AutoFocuses), {
  Directions: Popover.Directions,
});
