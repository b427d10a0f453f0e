import {
  Component,
  createRef,
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type PropsWithChildren,
} from 'react';
import { arrowKeys } from './arrow-keys';

export interface RovingTabIndexToolbarProps extends PropsWithChildren {
  readonly label?: string;
  readonly orientation?: 'horizontal' | 'vertical';
  readonly className?: string;
  readonly style?: CSSProperties;
}

const BUTTONS =
  'button:not([disabled]), [role="button"]:not([aria-disabled="true"]):not([disabled])';

/** Takes one stop in the tab order; within it the arrow keys move from button to button. */
export class RovingTabIndexToolbar extends Component<RovingTabIndexToolbarProps> {
  static readonly displayName = 'RovingTabIndexToolbar';
  private readonly element = createRef<HTMLDivElement>();
  /** Which button has the stop. */
  private focusedIndex = 0;

  override componentDidMount() {
    this.applyTabStop();
  }

  override componentDidUpdate() {
    this.applyTabStop();
  }

  override render() {
    const { label, orientation = 'horizontal', className, style, children } = this.props;
    return (
      <div
        ref={this.element}
        role="toolbar"
        aria-label={label}
        aria-orientation={orientation}
        className={className}
        style={style}
        onFocus={event => this.followFocus(event)}
        onKeyDown={event => this.moveByKey(event)}
      >
        {children}
      </div>
    );
  }

  /** In the order in which they are seen, which style sheets may have changed. */
  private buttons(): HTMLElement[] {
    const toolbar = this.element.current!;
    // A toolbar within this one looks after its own buttons.
    const buttons = [...toolbar.querySelectorAll<HTMLElement>(BUTTONS)].filter(
      button => button.closest('[role="toolbar"]') === toolbar,
    );
    const places = new Map(buttons.map(button => [button, placeWithin(toolbar, button)]));
    return buttons.sort((one, other) => places.get(one)! - places.get(other)!);
  }

  private applyTabStop(buttons = this.buttons()) {
    this.focusedIndex = Math.max(0, Math.min(this.focusedIndex, buttons.length - 1));
    buttons.forEach((button, index) => (button.tabIndex = index === this.focusedIndex ? 0 : -1));
  }

  private followFocus(event: FocusEvent) {
    const buttons = this.buttons();
    const index = buttons.indexOf(event.target as HTMLElement);
    if (index === -1) return;
    this.focusedIndex = index;
    this.applyTabStop(buttons);
  }

  private moveByKey(event: KeyboardEvent) {
    // A text field among the buttons needs these keys itself.
    if ((event.target as HTMLElement).isContentEditable) return;
    const buttons = this.buttons();
    const { length } = buttons;
    if (length === 0) return;
    const { back, onwards } =
      this.props.orientation === 'vertical'
        ? { back: 'ArrowUp', onwards: 'ArrowDown' }
        : arrowKeys();
    const targets: Readonly<Record<string, number>> = {
      [back]: (this.focusedIndex - 1 + length) % length,
      [onwards]: (this.focusedIndex + 1) % length,
      Home: 0,
      End: length - 1,
    };
    const target = targets[event.key];
    if (target === undefined) return;
    event.preventDefault();
    this.focusedIndex = target;
    this.applyTabStop(buttons);
    buttons[target]!.focus();
  }
}

/** The flex order of the button, or of the group that it belongs to. */
function placeWithin(toolbar: HTMLElement, button: HTMLElement): number {
  let element = button;
  while (element.parentElement && element.parentElement !== toolbar)
    element = element.parentElement;
  return parseInt(getComputedStyle(element).order, 10) || 0;
}
