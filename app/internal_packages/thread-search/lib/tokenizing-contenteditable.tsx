import {
  Component,
  createRef,
  type AriaAttributes,
  type ClipboardEvent,
  type FocusEventHandler,
  type KeyboardEventHandler,
} from 'react';
import { TokenAndTermRegexp } from './search-bar-util';

export interface TokenizingContenteditableProps extends Pick<
  AriaAttributes,
  'aria-label' | 'aria-autocomplete' | 'aria-activedescendant'
> {
  readonly value: string;
  readonly role: string;
  readonly onChange: (value: string) => void;
  readonly onKeyDown: KeyboardEventHandler;
  readonly onFocus: FocusEventHandler;
  readonly onBlur: FocusEventHandler;
}

const HTML_ESCAPES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

const escaped = (text: string) => text.replace(/[&<>"']/g, character => HTML_ESCAPES[character]!);

/** A field has one line, whatever is pasted into it. */
const normalized = (text: string) => text.replace(/\s/g, ' ');

export function queryToEditableHTML(value: string): string {
  return escaped(value).replace(/\s/g, '&nbsp;');
}

/**
 * A line of text in which the tokens of a search are coloured. The person edits invisible characters;
 * above them lies the same text in colour. React draws it once and leaves the text to it from then on,
 * or the caret would jump.
 */
export class TokenizingContenteditable extends Component<TokenizingContenteditableProps> {
  private readonly container = createRef<HTMLDivElement>();
  private readonly textLayer = createRef<HTMLDivElement>();
  private readonly tokenLayer = createRef<HTMLDivElement>();

  override shouldComponentUpdate({ value, ...others }: TokenizingContenteditableProps) {
    for (const name of ['aria-label', 'aria-activedescendant'] as const) {
      this.textLayer.current!.setAttribute(name, others[name] ?? '');
    }
    if (normalized(value) !== this.text()) this.rewrite(value);
    return false;
  }

  override render() {
    const { value, role } = this.props;
    return (
      <div className="tokenizing-contenteditable" ref={this.container}>
        <div
          ref={this.textLayer}
          className="layer layer-text"
          contentEditable="plaintext-only"
          suppressContentEditableWarning
          translate="no"
          spellCheck
          role={role}
          aria-label={this.props['aria-label']}
          aria-autocomplete={this.props['aria-autocomplete']}
          onKeyDown={event => this.props.onKeyDown(event)}
          onFocus={event => this.props.onFocus(event)}
          onBlur={event => this.props.onBlur(event)}
          onInput={this.change}
          onPaste={this.paste}
          dangerouslySetInnerHTML={{ __html: queryToEditableHTML(value) }}
        />
        <div
          ref={this.tokenLayer}
          className="layer layer-tokens"
          aria-hidden
          dangerouslySetInnerHTML={{ __html: this.valueToHTML(value) }}
        />
      </div>
    );
  }

  /** With the caret behind the text. */
  focus(): void {
    this.selectAll();
    getSelection()!.collapseToEnd();
  }

  selectAll(): void {
    const text = this.textLayer.current!;
    text.focus();
    getSelection()!.selectAllChildren(text);
  }

  blur(): void {
    this.textLayer.current!.blur();
  }

  /** How many characters stand before the caret; -1 when it is not in here. */
  insertionIndex(): number {
    const text = this.textLayer.current!;
    const selection = getSelection();
    if (!selection?.rangeCount) return -1;
    const { startContainer, startOffset } = selection.getRangeAt(0);
    if (!text.contains(startContainer)) return -1;
    const before = document.createRange();
    before.setStart(text, 0);
    before.setEnd(startContainer, startOffset);
    return before.toString().length;
  }

  valueToHTML(value: string): string {
    const text = normalized(value);
    const spans: string[] = [];
    const add = (from: number, to: number, className = '') => {
      if (from === to) return;
      spans.push(`<span${className}>${escaped(text.slice(from, to))}</span>`);
    };
    let position = 0;
    for (const { index, 1: blank, 2: token } of text.matchAll(TokenAndTermRegexp())) {
      const end = index + blank!.length + token!.length;
      add(position, index);
      add(index, end, ' class="layer-token"');
      position = end;
    }
    add(position, text.length);
    return spans.join('');
  }

  private text(): string {
    return normalized(this.textLayer.current!.textContent);
  }

  private rewrite(value: string) {
    const text = this.textLayer.current!;
    text.innerHTML = queryToEditableHTML(value);
    this.colour(value);
    if (document.activeElement === text) this.focus();
  }

  private colour(value: string) {
    this.tokenLayer.current!.innerHTML = this.valueToHTML(value);
  }

  private readonly change = () => {
    const value = this.text();
    // What is dragged into the field can have several lines.
    if (this.textLayer.current!.textContent.includes('\n')) this.rewrite(value);
    else this.colour(value);
    this.props.onChange(value);
  };

  private readonly paste = (event: ClipboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
    const pasted = event.clipboardData.getData('text/plain').replace(/\s+/g, ' ').trim();
    // As if it were typed, so that it can be undone.
    document.execCommand('insertText', false, pasted);
    this.showCaret();
  };

  private showCaret() {
    if (document.activeElement !== this.textLayer.current) return;
    const container = this.container.current!;
    const caret = getSelection()!.getRangeAt(0).getBoundingClientRect();
    const beyond = caret.right - container.getBoundingClientRect().right;
    if (beyond > 0) container.scrollLeft += beyond;
  }
}
