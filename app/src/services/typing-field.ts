import { localized } from '../intl';
import { noteFocus } from '../platform/former-focus';
import { contentOf, signFor, withPlainText, type PastedContent } from './pasted-content';

export interface TypedText {
  readonly text: string;
  /** What is more than text, for a composer of the same window. */
  readonly pasted?: readonly PastedContent[];
  /** The person has sent it already. */
  readonly isToBeSent: boolean;
}

/**
 * Catches what the person types while there is no composer for it: else the window takes the keys for
 * shortcuts, and archives the conversation.
 */
export class TypingField {
  private readonly giveFocusBack = noteFocus();
  private readonly element = document.createElement('textarea');
  private isToBeSent = false;
  private readonly pasted: PastedContent[] = [];

  constructor() {
    const { element } = this;
    element.className = 'visually-hidden';
    element.tabIndex = -1;
    element.ariaLabel = localized('Message');
    element.addEventListener('keydown', event => {
      // The next keys are shortcuts again. What has been typed still waits for its composer.
      if (event.key === 'Escape') this.giveFocusBack();
      if (event.key === 'Tab') this.noteTab(event);
    });
    element.addEventListener('paste', event => this.notePaste(event));
    // Short answers are often written and sent before their composer is there.
    element.addEventListener('composer:send-message', () => (this.isToBeSent = true));
    document.body.append(element);
    this.focus();
  }

  /** As text alone, which can go anywhere. */
  get typed(): TypedText {
    const text = withPlainText(this.element.value, this.pasted);
    return { text, isToBeSent: this.isToBeSent };
  }

  get typedAndPasted(): TypedText {
    return { text: this.element.value, pasted: this.pasted, isToBeSent: this.isToBeSent };
  }

  isEmpty(): boolean {
    return this.element.value === '' && !this.isToBeSent;
  }

  hasFocus(): boolean {
    return document.activeElement === this.element;
  }

  onInput(listener: () => void): void {
    this.element.addEventListener('input', listener);
  }

  /** The person goes on elsewhere, maybe in another window. */
  onLeft(listener: () => void): void {
    this.element.addEventListener('blur', listener);
  }

  putBefore({ text, isToBeSent }: TypedText): void {
    this.element.value = text + this.element.value;
    this.isToBeSent ||= isToBeSent;
    this.focus();
  }

  remove(): void {
    const hadFocus = this.hasFocus();
    this.element.remove();
    if (hadFocus) this.giveFocusBack();
  }

  private focus() {
    this.element.focus({ preventScroll: true });
  }

  private notePaste(event: ClipboardEvent) {
    const content = event.clipboardData && contentOf(event.clipboardData);
    if (!content) return;
    event.preventDefault();
    const { selectionStart, selectionEnd } = this.element;
    const sign = signFor(this.pasted.push(content) - 1);
    this.element.setRangeText(sign, selectionStart, selectionEnd, 'end');
    this.element.dispatchEvent(new InputEvent('input'));
  }

  /** The person is at the subject already, in thought. Out of this field, the next keys would be shortcuts. */
  private noteTab(event: KeyboardEvent) {
    event.preventDefault();
    const { selectionStart, selectionEnd } = this.element;
    if (!event.shiftKey) this.element.setRangeText('\t', selectionStart, selectionEnd, 'end');
  }
}
