import {
  Component,
  createRef,
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react';
import { localized } from '../intl';
import { isComposing } from '../platform/composing-keys';
import { zoomOfPage } from '../platform/page-zoom';
import { noteFocus } from '../platform/former-focus';
import { pressable } from './pressable';
import { RetinaImg } from './retina-img';

export interface ButtonDropdownProps {
  readonly primaryItem?: ReactNode;
  /** Says what the button does. */
  readonly primaryTitle?: string;
  /** With it, the button does this, and only a part of its own opens the panel. */
  readonly primaryClick?: () => void;
  readonly menu?: ReactNode;
  readonly closeOnMenuClick?: boolean;
  readonly bordered?: boolean;
  readonly className?: string;
  readonly style?: CSSProperties;
  /** The edge of the button at which the panel begins. */
  readonly attachment?: string;
}

interface ButtonDropdownState {
  readonly open: false | 'up' | 'down';
}

/** Room that the panel wants below the button. */
const PANEL_HEIGHT = 200;

/** A button with a panel of further choices. */
export class ButtonDropdown extends Component<ButtonDropdownProps, ButtonDropdownState> {
  static readonly displayName = 'ButtonDropdown';
  override state: ButtonDropdownState = { open: false };
  private readonly root = createRef<HTMLDivElement>();
  private readonly opener = createRef<HTMLDivElement>();
  private readonly panel = createRef<HTMLDivElement>();
  private giveFocusBack = () => {};

  override componentDidUpdate(_props: ButtonDropdownProps, { open }: ButtonDropdownState) {
    if (!this.state.open || open) return;
    // From now on the keys are for the choices.
    const menu = this.panel.current!.querySelector<HTMLElement>('.menu');
    (menu ?? this.root.current!).focus();
  }

  readonly toggleDropdown = (): void => {
    if (this.state.open) {
      this.close();
      return;
    }
    this.giveFocusBack = noteFocus();
    const { bottom } = this.root.current!.getBoundingClientRect();
    const hasRoom = bottom + PANEL_HEIGHT * zoomOfPage() <= window.innerHeight;
    this.setState({ open: hasRoom ? 'down' : 'up' });
  };

  override render() {
    const { primaryClick, bordered, className, style = {} } = this.props;
    const { open } = this.state;
    const classes = [
      'button-dropdown',
      open && `open open-${open}`,
      bordered !== false && 'bordered',
      className,
    ];
    return (
      <div
        ref={this.root}
        tabIndex={-1}
        className={classes.filter(Boolean).join(' ')}
        style={style}
        onBlur={event => this.closeOnBlur(event)}
        // On its way in, since a menu lets no key out.
        onKeyDownCapture={event => this.closeOnEscape(event)}
      >
        {primaryClick ? this.renderSplitButton(primaryClick) : this.renderButton()}
      </div>
    );
  }

  private renderSplitButton(primaryClick: () => void) {
    const { primaryItem, primaryTitle = '' } = this.props;
    return (
      <>
        <div
          className="primary-item"
          title={primaryTitle}
          aria-label={primaryTitle}
          {...pressable(() => primaryClick())}
        >
          {primaryItem}
        </div>
        <div
          ref={this.opener}
          className="secondary-picker"
          aria-label={localized('More options')}
          aria-haspopup="menu"
          aria-expanded={Boolean(this.state.open)}
          {...pressable(this.toggleDropdown)}
          onMouseDown={keepFocus}
        >
          <DisclosureImage />
        </div>
        {this.renderPanel('secondary-items')}
      </>
    );
  }

  private renderButton() {
    const { primaryItem, primaryTitle = '', attachment = 'left' } = this.props;
    return (
      <>
        <div
          ref={this.opener}
          className="only-item"
          title={primaryTitle}
          aria-haspopup="menu"
          aria-expanded={Boolean(this.state.open)}
          {...pressable(this.toggleDropdown)}
          onMouseDown={keepFocus}
        >
          {primaryItem}
          <DisclosureImage />
        </div>
        {this.renderPanel(`secondary-items ${attachment}`)}
      </>
    );
  }

  private renderPanel(className: string) {
    const { closeOnMenuClick, menu } = this.props;
    // The items hear of the press first.
    const closeAfterPress = (event: MouseEvent) => {
      keepFocus(event);
      this.close();
    };
    const closeAfterEnter = ({ key }: KeyboardEvent) => {
      if (closeOnMenuClick && key === 'Enter') setTimeout(() => this.close());
    };
    return (
      <div
        ref={this.panel}
        className={className}
        role="menu"
        onMouseDown={closeOnMenuClick ? closeAfterPress : undefined}
        onKeyDownCapture={closeAfterEnter}
      >
        {this.state.open && menu}
      </div>
    );
  }

  private closeOnEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape' || isComposing(event.nativeEvent) || !this.state.open) return;
    // The key would also close the sheet below.
    event.stopPropagation();
    this.close();
  }

  private closeOnBlur({ relatedTarget }: FocusEvent) {
    if (!this.root.current!.contains(relatedTarget)) this.close();
  }

  private close() {
    // A choice can take the whole button away. Else the focus would be lost with the panel.
    if (this.panel.current?.contains(document.activeElement)) {
      this.opener.current!.focus();
      this.giveFocusBack();
    }
    this.setState({ open: false });
  }
}

/** Whoever was writing goes on writing afterwards. */
function keepFocus(event: MouseEvent) {
  event.preventDefault();
}

function DisclosureImage() {
  return <RetinaImg name="icon-thread-disclosure.png" mode={RetinaImg.Mode.ContentIsMask} />;
}
