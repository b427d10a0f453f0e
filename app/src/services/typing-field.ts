import { localized } from '../intl';
import { noteFocus } from '../platform/former-focus';

export interface TypedText {
  readonly text: string;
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
    // Short answers are often written and sent before their composer is there.
    element.addEventListener('composer:send-message', () => (this.isToBeSent = true));
    document.body.append(element);
    this.focus();
  }

  get typed(): TypedText {
    return { text: this.element.value, isToBeSent: this.isToBeSent };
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

  /** The person is at the subject already, in thought. Out of this field, the next keys would be shortcuts. */
  private noteTab(event: KeyboardEvent) {
    event.preventDefault();
    const { selectionStart, selectionEnd } = this.element;
    if (!event.shiftKey) this.element.setRangeText('\t', selectionStart, selectionEnd, 'end');
  }
}
