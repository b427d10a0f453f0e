/*
 * Keeps the typed text, the suggestions and the selected keys in its state, while the tokens
 * belong to the owner and come back as a new list. Typing goes through `refreshCompletions` to the
 * owner, whose answer fills the menu. Enter, Tab or a breaking key goes through `submit` and
 * `addFinished` to `onAdd`; pasted, dropped and picked tokens take the shorter way of `addTokens`.
 * A running number drops answers that come too late, and promises from the owner are collected so
 * that `finishInput` can wait for them.
 */
import {
  Component,
  createRef,
  type ClipboardEvent,
  type ComponentType,
  type DragEvent,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react';
import type { Model } from '../flux/models/model';
import { generateTempId } from '../flux/models/utils/temporary-ids';
import { localized, withColon } from '../intl';
import { isComposing } from '../platform/composing-keys';
import { menuBridge } from '../platform/menu-bridge';
import { RegExpUtils } from '../regexp-utils';
import { arrowKeys } from './arrow-keys';
import { isCommandEnter } from './command-enter';
import { KeyCommandsRegion } from './key-commands-region';
import { Menu } from './menu';
import { SizeToFitInput, type SizeToFitInputHandle } from './token-field/size-to-fit-input';
import { Token } from './token-field/token';
import {
  TOKENS_TYPE,
  readTokens,
  readTypedText,
  writeCopiedTokens,
  writeDraggedTokens,
} from './token-field/token-data';
import {
  extendedTo,
  moved,
  toggled,
  withLast,
  type TokenSelection,
} from './token-field/token-selection';

export interface AddOptions {
  /** What was typed is taken as it is. */
  readonly skipNameLookup?: boolean;
}

/** The suggestion that was highlighted before the person's eyes when they pressed Enter or Tab. */
export interface HighlightedSuggestion<Item> {
  readonly item: Item;
  /** They moved to it; otherwise it was the first. */
  readonly isChosen: boolean;
}

/**
 * The owner may answer at once or later. An array given at once is shown without waiting for a
 * promise.
 */
type MaybeLater<Value> = Value | Promise<Value>;

export interface TokenizingTextFieldProps<Item extends Model = any> {
  /** In their order. Their owner gives a new list after each change. */
  readonly tokens?: readonly Item[];
  /** Tells tokens apart within the field. */
  readonly tokenKey: (token: Item) => string;
  readonly tokenRenderer: ComponentType<{ readonly token: Item }>;
  readonly tokenIsValid?: (token: Item) => boolean;
  readonly tokenClassNames?: (token: Item) => string;
  /** `clear`: the list is only to be emptied. */
  readonly onRequestCompletions: (
    text: string,
    options: { readonly clear: boolean },
  ) => MaybeLater<readonly Item[]>;
  readonly completionNode: (item: Item) => ReactNode;
  /** What a text becomes is the owner's business. */
  readonly onAdd: (tokensOrText: readonly Item[] | string, options?: AddOptions) => unknown;
  readonly onRemove: (tokens: readonly Item[]) => void;
  /** With it, a double click edits a token in its place. */
  readonly onEdit?: (token: Item, text: string) => unknown;
  readonly onEditMotion?: (token: Item) => void;
  /** Something was to be deleted, and there is nothing left. */
  readonly onEmptied?: () => void;
  readonly onFocus?: () => void;
  /** Of the button in each token, in place of a menu. False for no button. */
  readonly onTokenAction?: ((token: Item) => void) | false;
  /** Decides what is added when the person has finished a text: a token, or a text. */
  readonly onInputTrySubmit?: (
    text: string,
    completions: readonly Item[],
    candidate: Item | undefined,
    highlighted: HighlightedSuggestion<Item> | undefined,
  ) => Item | string | undefined;
  /** Which keys end a token; the comma, without it. */
  readonly shouldBreakOnKeydown?: (event: KeyboardEvent<HTMLInputElement>) => boolean;
  readonly maxTokens?: number;
  readonly placeholder?: string;
  readonly defaultValue?: string;
  readonly label?: string;
  readonly disabled?: boolean;
  readonly tabIndex?: number;
  readonly className?: string;
}

/**
 * The keys are in the order of selection, not of the tokens; the last is the one that arrows and
 * shift clicks go on from.
 */
interface TokenizingTextFieldState<Item> {
  readonly focus: boolean;
  readonly inputValue: string;
  readonly completions: readonly Item[];
  readonly selectedKeys: TokenSelection;
  readonly activeDescendantId: string | undefined;
}

/**
 * React warns of an input that has a value and no `onChange`, so a full field, which takes no
 * text, passes this.
 */
const nothing = () => {};

/** A text field in which finished texts become tokens, with suggestions below it. */
export class TokenizingTextField<Item extends Model = any> extends Component<
  TokenizingTextFieldProps<Item>,
  TokenizingTextFieldState<Item>
> {
  static readonly displayName = 'TokenizingTextField';
  static readonly containerRequired = false;
  static readonly Token = Token;

  override state: TokenizingTextFieldState<Item> = {
    focus: false,
    inputValue: this.props.defaultValue ?? '',
    completions: [],
    selectedKeys: [],
    activeDescendantId: undefined,
  };
  /**
   * Differs from field to field, because the label, the list and the spoken value are tied to the
   * input by ids made from it.
   */
  private readonly inputId = `tokenizing-field-${generateTempId()}`;
  private readonly input = createRef<SizeToFitInputHandle>();
  private readonly menu = createRef<Menu<Item>>();
  private readonly field = createRef<HTMLDivElement>();
  /**
   * Promises from the owner can settle after the field is gone; `show` and `addTokens` ask this
   * before they touch the state.
   */
  private isMounted = false;
  /**
   * The number of the latest request. Raising it is enough to make every earlier answer count as
   * outdated.
   */
  private requests = 0;
  /** The suggestions for the text as it is now, while they are on their way. */
  private awaited: Promise<readonly Item[]> | null = null;
  /** Among the suggestions for the text as it is. */
  private hasMoved = false;
  /** What the owner is still making of a text. */
  private readonly additions = new Set<Promise<unknown>>();

  override componentDidMount() {
    this.isMounted = true;
    // A default text beside existing tokens is shown but not looked up here; that waits until the
    // field gets the focus.
    if (this.tokens.length === 0 && this.state.inputValue) this.refreshCompletions();
  }

  override componentDidUpdate({ tokens = [], defaultValue }: TokenizingTextFieldProps<Item>) {
    // Where the caret is, and the wrong ones of a pasted list.
    const isAdded = this.state.focus && this.tokens.length > tokens.length;
    if (isAdded) this.field.current!.scrollTop = this.field.current!.scrollHeight;
    // A new default text is taken over while the field has no tokens, before and after the update,
    // and no typed text. So a change from nothing to "ann" is shown, but a later one to "bob" is
    // not, since "ann" is then in the input.
    const isEmpty = tokens.length === 0 && this.tokens.length === 0 && !this.state.inputValue;
    if (!isEmpty || defaultValue === this.props.defaultValue) return;
    const inputValue = this.props.defaultValue ?? '';
    this.setState({ inputValue });
    // The text is passed along because `setState` may not have changed the state yet.
    if (inputValue) this.refreshCompletions(inputValue);
  }

  override componentWillUnmount() {
    this.isMounted = false;
  }

  focus(options?: FocusOptions): void {
    this.input.current?.focus(options);
  }

  /** Makes tokens of what is typed. Resolves when the owner has them all. */
  async finishInput(): Promise<void> {
    // Must come before the wait, since it puts the owner's promise among the `additions`. Those of
    // earlier texts are waited for too, even when nothing is typed now, and one that fails does
    // not make this fail.
    this.addText(this.state.inputValue);
    await Promise.allSettled(this.additions);
  }

  /**
   * The menu is the outer element and the field is its header. What the menu reports by `onSelect`
   * goes straight to `addTokens`, past `onInputTrySubmit`. The class `empty` speaks of the typed
   * text alone; there may still be tokens.
   */
  override render() {
    const { className, disabled, completionNode } = this.props;
    const { focus, inputValue, completions } = this.state;
    const classes = [
      className,
      'tokenizing-field',
      disabled && 'disabled',
      focus && 'focused',
      !inputValue.trim() && 'empty',
    ];
    return (
      <Menu<Item>
        ref={this.menu}
        className={classes.filter(Boolean).join(' ')}
        items={completions}
        itemKey={completionId}
        itemContent={completionNode}
        headerComponents={this.renderField()}
        onSelect={item => this.addTokens([item])}
        listboxId={this.listId}
        onActiveDescendantChange={activeDescendantId => this.setState({ activeDescendantId })}
      />
    );
  }

  private get tokens(): readonly Item[] {
    return this.props.tokens ?? [];
  }

  private get keys(): string[] {
    return this.tokens.map(this.props.tokenKey);
  }

  private get listId(): string {
    return `${this.inputId}-completions`;
  }

  /**
   * With a `maxTokens` of 2, the second token makes the field full. Without a limit it never is.
   */
  private get isFull(): boolean {
    const { maxTokens } = this.props;
    return maxTokens !== undefined && this.tokens.length >= maxTokens;
  }

  /**
   * Gives them in the order of the field, whatever the order of selection. A key whose token the
   * owner has taken away finds nothing here.
   */
  private selectedTokens(): Item[] {
    const { selectedKeys } = this.state;
    return this.tokens.filter(token => selectedKeys.includes(this.props.tokenKey(token)));
  }

  private renderField() {
    const { label, placeholder, tokenRenderer: Content, tokenKey } = this.props;
    const { tokenIsValid, tokenClassNames, disabled = false, onEdit, onEditMotion } = this.props;
    const { inputValue, selectedKeys } = this.state;
    const { tokens } = this;
    return (
      <KeyCommandsRegion
        className="tokenizing-field-wrap"
        localHandlers={this.commands}
        onClick={this.click}
        onDragOver={allowTokens}
        onDrop={this.drop}
      >
        {label && (
          <label className="tokenizing-field-label" htmlFor={this.inputId}>
            {withColon(label)}
          </label>
        )}
        <span id={`${this.inputId}-value`} className="visually-hidden">
          {tokens.join(', ')}
        </span>
        <div
          ref={this.field}
          className={`tokenizing-field-input${this.isFull ? ' at-max-tokens' : ''}`}
        >
          {!inputValue && placeholder && tokens.length === 0 && (
            <div className="placeholder">{placeholder}</div>
          )}
          {tokens.map(token => (
            <Token<Item>
              key={tokenKey(token)}
              item={token}
              className={tokenClassNames?.(token)}
              valid={tokenIsValid?.(token) ?? true}
              disabled={disabled}
              selected={selectedKeys.includes(tokenKey(token))}
              onClick={this.clickToken}
              onDragStart={this.drag}
              onEditMotion={onEditMotion}
              onEdited={onEdit && this.editToken}
              onLeave={this.focusInput}
              onAction={this.props.onTokenAction === false ? undefined : this.actOnToken}
            >
              <Content token={token} />
            </Token>
          ))}
          {this.renderInput()}
        </div>
      </KeyCommandsRegion>
    );
  }

  /**
   * A full field keeps its input, so that the focus, arrows, Backspace and copying go on working
   * for the tokens. It shows an empty text, ignores changes and has no paste handler.
   */
  private renderInput() {
    const { disabled, tabIndex = 0, label } = this.props;
    const { inputValue, completions, activeDescendantId } = this.state;
    return (
      <SizeToFitInput
        ref={this.input}
        id={this.inputId}
        spellCheck={false}
        autoComplete="off"
        tabIndex={tabIndex}
        disabled={disabled}
        role="combobox"
        aria-expanded={completions.length > 0}
        aria-haspopup="listbox"
        aria-autocomplete="list"
        aria-controls={this.listId}
        aria-label={label}
        aria-describedby={`${this.inputId}-value`}
        aria-activedescendant={completions.length > 0 ? activeDescendantId : undefined}
        onCopy={this.copy}
        onCut={this.cut}
        onKeyDown={this.pressKey}
        onFocus={this.takeFocus}
        onBlur={this.loseFocus}
        {...(this.isFull
          ? { className: 'noop-input', value: '', onChange: nothing }
          : { value: inputValue, onPaste: this.paste, onChange: this.type })}
      />
    );
  }

  // ---- Typing

  private readonly type = ({ target }: { readonly target: HTMLInputElement }) => {
    // Spaces in front never reach the state, so a space typed into an empty field leaves it empty.
    const inputValue = target.value.trimStart();
    this.hasMoved = false;
    this.setState({ inputValue, selectedKeys: [] });
    // Gets the new text as an argument, because the state may still hold the old one.
    this.refreshCompletions(inputValue);
  };

  private refreshCompletions(text = this.state.inputValue, { clear = false } = {}) {
    // Say "an" was request 3 and "ann" is request 4: when the answer to 3 comes last, 3 is not 4
    // and it is dropped. Emptying the list also counts as a request, so a late answer cannot fill
    // it again.
    const number = ++this.requests;
    const show = (items: readonly Item[]) => {
      // The person has typed on meanwhile.
      if (!this.isMounted || number !== this.requests) return;
      this.awaited = null;
      this.setState({ completions: this.withoutTokens(items) });
    };
    const found = this.props.onRequestCompletions(text, { clear });
    if (Array.isArray(found)) {
      show(found);
    } else if (found instanceof Promise) {
      // A failed lookup counts as one without suggestions. `submit` builds on this promise, so a
      // typed text is still added when the lookup fails.
      this.awaited = found.catch(() => []);
      void this.awaited.then(show);
    } else {
      console.warn(
        'onRequestCompletions returned an invalid type. It must return an Array of tokens or a Promise that resolves to an array of tokens',
      );
      // The suggestions for the previous text must not stay in sight under the new one.
      show([]);
    }
  }

  /**
   * Compares with the tokens as they are at the moment of the call, so a token added while a
   * lookup was under way is left out too.
   */
  private withoutTokens(items: readonly Item[]): Item[] {
    const { keys } = this;
    return items.filter(item => !keys.includes(this.props.tokenKey(item)));
  }

  private readonly pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // The key belongs to the text that is being composed.
    if (isComposing(event.nativeEvent)) return;
    const { shouldBreakOnKeydown = endsWithComma } = this.props;
    switch (event.key) {
      case 'Backspace':
      case 'Delete':
        // The default is not prevented, so the key also deletes in the typed text. That change
        // goes through `type`, which clears the selection again.
        this.remove(this.selectedTokens());
        break;
      case 'Escape':
        this.refreshCompletions('', { clear: true });
        break;
      case 'Tab':
      case 'Enter':
        this.submit(event);
        break;
      case 'ArrowLeft':
      case 'ArrowRight':
        this.pressArrow(event);
        break;
      case 'ArrowUp':
      case 'ArrowDown':
        if (this.state.completions.length > 0) this.beginToChoose();
        break;
      case 'a':
        // The shortcut is left to text fields, and there is no text here to select.
        if ((event.ctrlKey || event.metaKey) && !this.state.inputValue) this.selectAll();
        break;
      default:
    }
    // When `submit` has used the key it has stopped the event, and the text must not be submitted
    // a second time. For a comma the default is prevented even if the text is blank, so it does
    // not get into the input.
    if (!event.isPropagationStopped() && shouldBreakOnKeydown(event)) {
      event.preventDefault();
      this.submit(event);
    }
  };

  /**
   * From here on `submit` no longer waits for a lookup: it works with the suggestions in sight and
   * reports the highlighted one as chosen.
   */
  private beginToChoose() {
    this.hasMoved = true;
    // Those that are still on their way would take the places of the ones in sight.
    this.requests++;
    this.awaited = null;
  }

  private pressArrow(event: KeyboardEvent) {
    const { selectedKeys } = this.state;
    const isBack = event.key === arrowKeys().back;
    const isAtStart = this.input.current!.selectionRange().start === 0;
    // With nothing selected, the arrows belong to the text until the caret is at its start and the
    // key goes back.
    if (selectedKeys.length === 0 && !(isBack && isAtStart)) return;
    event.preventDefault();
    const way = { step: isBack ? -1 : 1, extend: event.shiftKey || event.metaKey } as const;
    // With tokens a, b and c and none selected, going back selects c, and once more selects b
    // instead, or c and b with shift. Going forward from c alone selects nothing, and the arrows
    // move the caret again.
    this.setState({ selectedKeys: moved(selectedKeys, this.keys, way) });
  }

  private submit(event: KeyboardEvent) {
    const { inputValue, completions } = this.state;
    // The key keeps its usual effect when there is nothing to add, so Tab moves on to the next
    // field.
    if (!inputValue.trim()) return;
    // The command with Enter is let through, so that handlers further out still get it after the
    // text was added.
    if (!isCommandEnter(event)) {
      event.preventDefault();
      event.stopPropagation();
    }
    const item = completions.length > 0 ? this.menu.current!.getSelectedItem() : undefined;
    // A comma or another breaking key does not count as taking the highlighted suggestion, though
    // that one is still the candidate below.
    const isTaken = item && (event.key === 'Enter' || event.key === 'Tab');
    const highlighted = isTaken ? { item, isChosen: this.hasMoved } : undefined;
    if (this.awaited) {
      // Those in sight fit the first letters only: the message would go to somebody else.
      const adding = this.awaited.then(found => {
        // Filtered again, since the tokens may have changed during the wait. If "ann" finds only a
        // token that is already there, no candidate is left and the text itself goes to
        // `addFinished`.
        const fitting = this.withoutTokens(found);
        return this.addFinished(inputValue, fitting, fitting[0], highlighted);
      });
      this.note(adding);
    } else {
      this.note(this.addFinished(inputValue, completions, item ?? completions[0], highlighted));
    }
    // Must come last: it starts a new request, which would replace the `awaited` that was asked
    // for above. The text was read before, so emptying the input at once does not harm an addition
    // that still waits.
    this.clear();
  }

  /**
   * There are three outcomes. A string from `onInputTrySubmit` is added as it is, without a lookup
   * of names; a token is added as a list of one; and with nothing chosen the typed text goes to
   * the owner, who may look it up. Without `onInputTrySubmit` the candidate is what is chosen.
   */
  private addFinished(
    text: string,
    completions: readonly Item[],
    candidate: Item | undefined,
    highlighted?: HighlightedSuggestion<Item>,
  ) {
    const { onAdd, onInputTrySubmit } = this.props;
    const chosen = onInputTrySubmit
      ? onInputTrySubmit(text, completions, candidate, highlighted)
      : candidate;
    if (typeof chosen === 'string') return onAdd(chosen, { skipNameLookup: true });
    return onAdd(chosen ? [chosen] : text);
  }

  // ---- Adding and removing

  private addTokens(tokens: readonly Item[]) {
    this.note(this.props.onAdd(tokens));
    // The owner may take the field away in `onAdd`, and then there is no input left to clear or
    // focus.
    if (!this.isMounted) return;
    this.clear();
    this.focusInput();
  }

  private addText(text: string, options?: AddOptions) {
    // A text in a full field is neither added nor cleared.
    if (this.isFull || !text.trim()) return;
    this.note(options ? this.props.onAdd(text, options) : this.props.onAdd(text));
    this.clear();
  }

  private note(addition: unknown) {
    // Anything else that the owner returns counts as finished.
    if (!(addition instanceof Promise)) return;
    this.additions.add(addition);
    const done = () => this.additions.delete(addition);
    // Given for both outcomes, so that a failed addition leaves the set too and is not reported as
    // an unhandled rejection from here.
    addition.then(done, done);
  }

  private clear() {
    this.setState({ inputValue: '' });
    // Also makes lookups for the old text outdated, so their suggestions cannot appear below the
    // empty input.
    this.refreshCompletions('', { clear: true });
  }

  /**
   * Called with the selected tokens by a key or a cut, and with a single one by the menu of a
   * token. With tokens a and b and none selected, the first Backspace selects b, and the second
   * gets b as its argument and passes it to `onRemove`.
   */
  private remove(tokens: readonly Item[]) {
    const { tokenKey, onRemove, onEmptied } = this.props;
    const { selectedKeys, inputValue } = this.state;
    if (!inputValue.trim() && this.tokens.length === 0) onEmptied?.();
    if (tokens.length > 0) {
      const removed = tokens.map(tokenKey);
      onRemove(tokens);
      // Other selected tokens stay selected when the menu removes just one.
      this.setState({ selectedKeys: selectedKeys.filter(key => !removed.includes(key)) });
    } else if (this.tokens.length > 0) {
      // The first press selects, the second removes. In a text that changes, nothing stays selected.
      this.setState({ selectedKeys: withLast(selectedKeys, this.keys.at(-1)!) });
    }
  }

  // ---- Tokens

  private readonly selectAll = () => this.setState({ selectedKeys: this.keys });

  /**
   * Has to stand below `selectAll`, because class fields are set in their order and it would be
   * undefined here otherwise.
   */
  private readonly commands = { 'core:select-all': this.selectAll };

  private readonly click = ({ target }: MouseEvent) => {
    // This may also be the input of a token that is being edited; moving the focus to the main
    // input would end that editing.
    if (target instanceof HTMLInputElement) {
      this.setState({ selectedKeys: [] });
      return;
    }
    // A click on a token has already set the selection in `clickToken`, before it came up to here.
    // The focus still goes to the input, which is where the keys for selected tokens are handled.
    if (!(target as Element).closest('.token')) this.setState({ selectedKeys: [] });
    this.focusInput();
  };

  private readonly clickToken = (event: MouseEvent, token: Item) => {
    const key = this.props.tokenKey(token);
    const { selectedKeys } = this.state;
    if (event.shiftKey) {
      // With a, b, c and d in the field and a selected, a shift click on c gives a, b and c. With
      // nothing selected it reaches from the first token to the clicked one.
      this.setState({ selectedKeys: extendedTo(selectedKeys, this.keys, key) });
    } else {
      const isMore = event.metaKey || event.ctrlKey;
      this.setState({ selectedKeys: isMore ? toggled(selectedKeys, key) : [key] });
    }
  };

  private readonly focusInput = () => this.focus({ preventScroll: true });

  private readonly editToken = (token: Item, text: string) => {
    // `onEdit` is there, since `renderField` passes this method on just when it is. Its promise is
    // noted so that `finishInput` waits for edits as well.
    this.note(this.props.onEdit!(token, text));
  };

  private readonly actOnToken = (token: Item) => {
    const { onTokenAction, onEditMotion } = this.props;
    if (onTokenAction) {
      onTokenAction(token);
      return;
    }
    // Both entries concern the token whose button was pressed, whatever else is selected.
    menuBridge.popupTemplate([
      { label: localized('Remove'), click: () => this.remove([token]) },
      onEditMotion && { label: localized('Edit'), click: () => onEditMotion(token) },
    ]);
  };

  private readonly drag = (event: DragEvent, token: Item) => {
    const selected = this.selectedTokens();
    writeDraggedTokens(event.dataTransfer, selected.length > 0 ? selected : [token]);
  };

  private readonly drop = (event: DragEvent) => {
    // Other things that are dropped, such as plain text, are left to the browser.
    if (!event.dataTransfer.types.includes(TOKENS_TYPE)) return;
    event.preventDefault();
    event.stopPropagation();
    const tokens = readTokens(event.dataTransfer) as Item[];
    if (tokens.length > 0) this.addTokens(tokens);
  };

  // ---- Clipboard

  private readonly copy = (event: ClipboardEvent) => {
    const tokens = this.selectedTokens();
    // With no token selected the browser copies the selected text by itself.
    if (tokens.length === 0) return;
    event.preventDefault();
    const { start, end } = this.input.current!.selectionRange();
    writeCopiedTokens(event.clipboardData, {
      tokens,
      plainText: this.state.selectedKeys.join(', '),
      typedText: end > 0 ? this.state.inputValue.slice(start, end) : null,
    });
  };

  private readonly cut = (event: ClipboardEvent) => {
    const tokens = this.selectedTokens();
    if (tokens.length === 0) return;
    this.copy(event);
    this.remove(tokens);
    // `copy` has prevented the browser's own cut, so the selected part of the typed text has to be
    // taken out here: "hello" with the range from 1 to 3 becomes "hlo".
    this.replaceSelectedText('');
  };

  private readonly paste = (event: ClipboardEvent) => {
    const { clipboardData } = event;
    if (clipboardData.types.includes(TOKENS_TYPE)) {
      event.preventDefault();
      const tokens = readTokens(clipboardData) as Item[];
      if (tokens.length > 0) this.addTokens(tokens);
      const inputValue = readTypedText(clipboardData);
      // Must follow `addTokens`, which empties the input and would wipe this text out.
      if (inputValue !== undefined) this.setState({ inputValue });
      return;
    }
    if (!clipboardData.types.includes('text/plain')) return;
    const text = this.textWith(clipboardData.getData('text/plain'));
    // Tests the whole text as it would be after the paste, so an address that is half typed and
    // half pasted is found. It is added at once, in place of the browser's paste.
    if (RegExpUtils.emailRegex().test(text)) {
      event.preventDefault();
      this.addText(text, { skipNameLookup: true });
    } else {
      // The browser still inserts the text itself, and its change then comes through `type`.
      this.refreshCompletions(text);
    }
  };

  /** The typed text with another in place of what is selected in it. */
  private textWith(inserted: string): string {
    const { start, end } = this.input.current!.selectionRange();
    const { inputValue } = this.state;
    // With "hello", the range from 1 to 3 and "X" inserted, the result is "hXlo". A mere caret has
    // equal ends, so nothing is left out.
    return inputValue.slice(0, start) + inserted + inputValue.slice(end);
  }

  private replaceSelectedText(text: string) {
    this.setState({ inputValue: this.textWith(text) });
  }

  // ---- Focus

  private readonly takeFocus = () => {
    this.setState({ focus: true });
    this.props.onFocus?.();
    // A text that stayed in the field gets its suggestions back.
    if (!this.isFull) this.refreshCompletions();
  };

  private readonly loseFocus = ({ target, relatedTarget }: FocusEvent) => {
    // Another window has it, or the person is busy with the tokens.
    if (!relatedTarget || target.closest('.tokenizing-field')!.contains(relatedTarget)) return;
    this.addText(this.state.inputValue);
    // `addText` does nothing for a blank text or a full field, so the list is emptied here in any
    // case.
    this.refreshCompletions('', { clear: true });
    this.setState({ selectedKeys: [], focus: false });
  };
}

/**
 * Suggestions are told apart by their id in the menu, unlike the tokens, which have the owner's
 * `tokenKey`.
 */
const completionId = ({ id }: Model) => id;

const endsWithComma = ({ key }: KeyboardEvent) => key === ',';

function allowTokens(event: DragEvent) {
  if (!event.dataTransfer.types.includes(TOKENS_TYPE)) return;
  // A browser allows a drop just where the default of the drag over is prevented. The kinds of
  // data can be seen at this point, but their content cannot be read before the drop.
  event.preventDefault();
  // Has to agree with the `effectAllowed` that `writeDraggedTokens` sets, or the browser refuses
  // the drop.
  event.dataTransfer.dropEffect = 'move';
}
