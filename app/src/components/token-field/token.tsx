/*
 * Shows one item as a chip that can be clicked and dragged or, while `editing` holds a text, as an
 * input in its place. A double click fills `editing`, the update after it focuses the input and
 * selects its text, and typing is kept in the state. Enter and Escape do not end the editing
 * themselves: they call `onLeave`, which is to move the focus, and the blur that follows ends it
 * and hands the text to `onEdited`. The item and its selection stay with the owner.
 */
import { Component, createRef, type DragEvent, type MouseEvent, type ReactNode } from 'react';
import type { Model } from '../../flux/models/model';
import { localized } from '../../intl';
import { isComposing } from '../../platform/composing-keys';
import { isCommandKey } from '../command-enter';
import { RetinaImg } from '../retina-img';
import { SizeToFitInput, type SizeToFitInputHandle } from './size-to-fit-input';

interface TokenProps<Item extends Model> {
  readonly item: Item;
  readonly selected: boolean;
  readonly valid: boolean;
  readonly disabled: boolean;
  readonly className?: string;
  readonly onClick: (event: MouseEvent, item: Item) => void;
  readonly onDragStart: (event: DragEvent, item: Item) => void;
  readonly onEditMotion?: (item: Item) => void;
  /** Without it the token cannot be edited in its place. */
  readonly onEdited?: (item: Item, text: string) => void;
  /** Takes the focus, so that the person can type on behind the tokens. */
  readonly onLeave: () => void;
  /** What the button in the token does; there is none without it. */
  readonly onAction?: (item: Item) => void;
  readonly children: ReactNode;
}

interface TokenState {
  /** The text while it is being edited. */
  readonly editing: string | null;
  readonly dragging: boolean;
}

/** One of the things that the person has chosen in a token field. */
export class Token<Item extends Model = Model> extends Component<TokenProps<Item>, TokenState> {
  static readonly displayName = 'Token';
  override state: TokenState = { editing: null, dragging: false };
  private readonly input = createRef<SizeToFitInputHandle>();

  /**
   * A change of `children`, `className` or a callback alone does not draw the token again. What a
   * token shows must therefore follow from its item, or it stays as it was until one of these
   * values changes.
   */
  override shouldComponentUpdate(props: TokenProps<Item>, state: TokenState) {
    const names = ['selected', 'valid', 'item', 'disabled'] as const;
    return (
      names.some(name => props[name] !== this.props[name]) ||
      state.editing !== this.state.editing ||
      state.dragging !== this.state.dragging
    );
  }

  /**
   * Acts just on the step from no editing to editing. Without the first check each typed letter
   * would select the whole text again, and the next letter would replace it.
   */
  override componentDidUpdate(_props: TokenProps<Item>, { editing }: TokenState) {
    if (editing !== null || this.state.editing === null) return;
    this.input.current!.focus();
    this.input.current!.select();
  }

  override render() {
    return this.state.editing === null ? this.renderToken() : this.renderInput(this.state.editing);
  }

  private renderToken() {
    const { item, selected, valid, disabled, className, onAction, children } = this.props;
    const { dragging } = this.state;
    const classes = [
      'token',
      disabled && 'disabled',
      dragging && 'dragging',
      !valid && 'invalid',
      selected && 'selected',
      className,
    ];
    return (
      <div
        role="option"
        aria-selected={selected}
        aria-label={String(item)}
        className={classes.filter(Boolean).join(' ')}
        draggable={!disabled}
        onClick={event => !disabled && this.props.onClick(event, item)}
        onDoubleClick={() => !disabled && this.beginEditing()}
        onDragStart={event => {
          if (disabled) return;
          this.props.onDragStart(event, item);
          this.setState({ dragging: true });
        }}
        onDragEnd={() => this.setState({ dragging: false })}
      >
        {onAction && !disabled && (
          <button
            type="button"
            className="action"
            tabIndex={-1}
            aria-label={localized('More options')}
            onClick={event => {
              // The click is not stopped, so it goes on to the token's own `onClick` and selects
              // the token as well.
              event.preventDefault();
              this.props.onAction!(item);
            }}
          >
            <RetinaImg name="composer-caret.png" mode={RetinaImg.Mode.ContentIsMask} />
          </button>
        )}
        {children}
      </div>
    );
  }

  private renderInput(text: string) {
    return (
      <SizeToFitInput
        ref={this.input}
        className="token-editing-input"
        spellCheck={false}
        value={text}
        onChange={event => this.setState({ editing: event.target.value })}
        onBlur={() => this.endEditing()}
        onKeyDown={event => {
          // The field around it has its own use for keys.
          if (!isCommandKey(event)) event.stopPropagation();
          // An Enter that confirms a composed character must not end the editing.
          if (isComposing(event.nativeEvent) || !['Enter', 'Escape'].includes(event.key)) return;
          const { item, selected, onEditMotion, onLeave } = this.props;
          // This has to come before `onLeave`, whose blur ends the editing.
          if (event.key === 'Enter' && selected) onEditMotion?.(item);
          onLeave();
        }}
      />
    );
  }

  private beginEditing() {
    const { item, onEditMotion, onEdited } = this.props;
    // The owner hears of the double click even when there is no `onEdited` and the token stays a
    // chip.
    onEditMotion?.(item);
    if (onEdited) this.setState({ editing: String(item) });
  }

  /** Also told by the field's own end, which takes the focus with it. */
  private endEditing() {
    const { editing } = this.state;
    // A blur that comes when the editing is already over must not report a text.
    if (editing === null) return;
    this.setState({ editing: null });
    this.props.onEdited?.(this.props.item, editing);
  }
}
