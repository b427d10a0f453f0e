/*
 * Draws a button with the current choice and, while expanded, a Menu below it. Pressing the toggle
 * flips the state, and the update that follows moves the focus into the list. A choice is kept in
 * the state, passed to the owner and closes the list, as do Escape and a focus that leaves the
 * whole control. The owner can replace the choice later by passing another initial item.
 */
import { Component, createRef, type FocusEvent } from 'react';
import { Menu, type MenuProps } from './menu';
import { pressable } from './pressable';
import { RetinaImg } from './retina-img';

export interface DropdownMenuProps<Item = any> extends MenuProps<Item> {
  /** Spelled as everybody who uses it does. */
  readonly intitialSelectionItem?: Item;
  /** The edge of the button at which the list begins. */
  readonly attachment?: string;
}

interface DropdownMenuState<Item> {
  readonly expanded: boolean;
  /**
   * Undefined leaves the button without content but for its chevron.
   */
  readonly currentSelection: Item | undefined;
}

/** A button that shows what is chosen, and the other choices below it. */
export class DropdownMenu<Item = any> extends Component<
  DropdownMenuProps<Item>,
  DropdownMenuState<Item>
> {
  static readonly displayName = 'DropdownMenu';
  static readonly Attachment = { LeftEdge: 'LeftEdge', RightEdge: 'RightEdge' } as const;
  override state: DropdownMenuState<Item> = {
    expanded: false,
    currentSelection: this.props.intitialSelectionItem,
  };
  private readonly root = createRef<HTMLDivElement>();
  private readonly toggle = createRef<HTMLDivElement>();

  override componentDidUpdate(
    { intitialSelectionItem }: DropdownMenuProps<Item>,
    { expanded }: DropdownMenuState<Item>,
  ) {
    // Compared by identity: an owner who builds a new but equal object at each drawing would
    // overwrite what the person has chosen.
    if (intitialSelectionItem !== this.props.intitialSelectionItem) {
      this.setState({ currentSelection: this.props.intitialSelectionItem });
    }
    // The list is in the document only after this drawing, and the check of the former state keeps
    // later updates from pulling the focus back.
    if (this.state.expanded && !expanded) this.focusList();
  }

  override render() {
    // The rest goes to Menu, whose onEscape and onSelect are set after it. The owner's onSelect is
    // therefore reached through choose alone.
    const { intitialSelectionItem: _, attachment, ...menuProps } = this.props;
    const { className = '', itemContent } = menuProps;
    const { expanded, currentSelection } = this.state;
    const isAtRight = attachment === DropdownMenu.Attachment.RightEdge;
    return (
      <div
        ref={this.root}
        className={`btn dropdown-menu ${className}`}
        tabIndex={-1}
        onBlur={event => this.closeOnBlur(event)}
      >
        <div
          ref={this.toggle}
          className="dropdown-menu-toggle"
          aria-haspopup="listbox"
          aria-expanded={expanded}
          {...pressable(() => this.setState({ expanded: !expanded }))}
        >
          {currentSelection !== undefined && itemContent(currentSelection)}
          <RetinaImg name="dropdown-chevron.png" mode={RetinaImg.Mode.ContentDark} />
        </div>
        <div className={`dropdown-menu-panel${isAtRight ? ' at-right' : ''}`}>
          {expanded && (
            <Menu
              {...menuProps}
              onEscape={() => this.close()}
              onSelect={item => this.choose(item)}
            />
          )}
        </div>
      </div>
    );
  }

  /** From now on the keys are for the choices, or for the field that searches them. */
  private focusList() {
    const root = this.root.current!;
    (root.querySelector('input') ?? root.querySelector<HTMLElement>('.menu')!).focus();
  }

  private choose(item: Item) {
    this.setState({ currentSelection: item });
    this.props.onSelect?.(item);
    this.close();
  }

  private closeOnBlur({ relatedTarget }: FocusEvent) {
    const root = this.root.current!;
    // The root contains itself, so it needs its own test: a press on its bare area focuses it and
    // closes the list. A null target, as when the focus leaves the window, is not contained and
    // closes it too.
    if (relatedTarget === root || !root.contains(relatedTarget)) this.close();
  }

  /**
   * Focusing the toggle blurs the list, but the toggle lies within the root, so closeOnBlur does
   * not call this again.
   */
  private close() {
    // The focus would be lost with the list.
    if (this.root.current!.contains(document.activeElement)) this.toggle.current!.focus();
    this.setState({ expanded: false });
  }
}
