import { closeByGoingBack } from './back-button';
import { isComposing } from './composing-keys';
import { hostOfWindow } from './current-platform';
import type { MessageBoxAnswer, MessageBoxOptions } from './dialog-options';
import { element } from './dom-element';
import { messageBoxIcon } from './message-box-icons';
import { POPUP_FONT, beginsAtRight, createPopupHost } from './popup-style';
import { isTypedOn } from './typing-flow';

export { followTyping } from './typing-flow';

let previous: Promise<unknown> = Promise.resolve();
let openBoxes = 0;

/**
 * Asks the person over the page, which takes no input meanwhile. One box at a time: a second one
 * waits until the first has been answered.
 */
export function showMessageBox(options: MessageBoxOptions): Promise<MessageBoxAnswer> {
  const answer = previous.then(() => new MessageBox(options).answer);
  previous = answer.catch(() => {});
  return answer;
}

/** Whether the page has lost the focus to a box of ours, and will get it back. */
export function isMessageBoxOpen(): boolean {
  return openBoxes > 0;
}

/** One box, from its appearance to its answer. */
export class MessageBox {
  readonly answer: Promise<MessageBoxAnswer>;
  private resolve!: (answer: MessageBoxAnswer) => void;
  private readonly popup = createPopupHost('quenby-message-box', STYLE);
  private readonly checkbox = element('input', { type: 'checkbox' });
  private readonly buttons: readonly HTMLButtonElement[];
  private readonly dialog: HTMLDialogElement;
  private readonly defaultId: number;
  private readonly hasClosed = closeByGoingBack(() => this.cancel());

  /** @param fillsWindow for a window that holds nothing but this box */
  constructor(
    private readonly options: MessageBoxOptions,
    fillsWindow = false,
  ) {
    this.answer = new Promise(resolve => (this.resolve = resolve));
    this.defaultId = options.defaultId ?? 0;
    this.buttons = (options.buttons.length > 0 ? options.buttons : ['OK']).map((label, index) =>
      this.button(label, index),
    );
    this.dialog = this.build();
    this.dialog.classList.toggle('window', fillsWindow);
    this.show();
  }

  /** How high a window must be that shows all of it. */
  get height(): number {
    return this.dialog.scrollHeight;
  }

  private cancel() {
    this.settle(this.options.cancelId);
  }

  private build(): HTMLDialogElement {
    const { type = 'none', title, message, detail, checkboxLabel } = this.options;
    const heading = title || message;
    // Web pages also take a press beside a mere notice for an answer.
    const closedby = this.buttons.length === 1 && !hostOfWindow() && 'any';
    return element(
      'dialog',
      { role: 'alertdialog', 'aria-labelledby': 'heading', 'aria-describedby': 'text', closedby },
      element(
        'div',
        { class: 'content' },
        messageBoxIcon(type),
        element(
          'div',
          { class: 'texts' },
          element('h1', { id: 'heading', dir: 'auto' }, heading),
          element(
            'div',
            { id: 'text' },
            heading === message ? null : element('p', { dir: 'auto' }, message),
            detail ? element('p', { class: 'detail', dir: 'auto' }, detail) : null,
          ),
          checkboxLabel ? element('label', {}, this.checkbox, checkboxLabel) : null,
        ),
      ),
      element('footer', {}, ...this.buttons),
    );
  }

  private button(label: string, index: number): HTMLButtonElement {
    const isDefault = index === this.defaultId;
    const button = element(
      'button',
      { type: 'button', class: isDefault ? 'button default' : 'button', autofocus: isDefault },
      label,
    );
    button.addEventListener('click', () => this.settle(index));
    return button;
  }

  private show() {
    openBoxes++;
    for (const type of KEY_EVENTS) window.addEventListener(type, this.hearKey, true);
    // Chromium closes the box by itself in the end when somebody insists.
    this.dialog.addEventListener('close', () => this.cancel());
    this.popup.root.append(this.dialog);
    document.body.append(this.popup.element);
    this.dialog.showModal();
    const footer = this.buttons[0]!.parentElement!;
    footer.classList.toggle('stacked', footer.scrollWidth > footer.clientWidth);
  }

  private settle(response: number) {
    if (!this.popup.element.isConnected) return;
    for (const type of KEY_EVENTS) window.removeEventListener(type, this.hearKey, true);
    openBoxes--;
    this.hasClosed();
    // Closing first gives the focus back to where it was.
    this.dialog.close();
    this.popup.element.remove();
    this.resolve({ response, checkboxChecked: this.checkbox.checked });
  }

  /** The client's shortcuts act on the whole page: none may see a key that is meant for the box. */
  private readonly hearKey = (event: KeyboardEvent) => {
    event.stopImmediatePropagation();
    // The box may come late, and the next blank would send what it asks about.
    if ([' ', 'Enter'].includes(event.key) && isTypedOn(event)) return event.preventDefault();
    if (event.type !== 'keydown' || isComposing(event)) return;
    const focused = this.buttons.indexOf(this.popup.root.activeElement as HTMLButtonElement);
    // The first button is at the end of the line.
    const toLeft = beginsAtRight(this.dialog) ? -1 : 1;
    const steps = { ArrowLeft: toLeft, ArrowRight: -toLeft, ArrowUp: -1, ArrowDown: 1 };
    const step = steps[event.key as keyof typeof steps];
    if (event.key === 'Escape') {
      event.preventDefault();
      this.cancel();
    } else if (event.key === 'Enter' && focused < 0) {
      event.preventDefault();
      this.settle(this.defaultId);
    } else if (step && focused >= 0) {
      event.preventDefault();
      this.buttons[focused + step]?.focus();
    }
  };
}

const KEY_EVENTS = ['keydown', 'keypress', 'keyup'] as const;

const STYLE = `
  dialog {
    width: min(440px, calc(100vw / var(--zoom, 1) - 32px));
    max-height: calc(100vh / var(--zoom, 1) - 32px);
    padding: 0;
    border: var(--edge);
    border-radius: 10px;
    background: var(--surface);
    color: var(--text);
    box-shadow: var(--shadow);
    font: ${POPUP_FONT};
    cursor: default;
    animation: appear 120ms ease-out;
  }
  dialog[open] {
    display: flex;
    flex-direction: column;
  }
  dialog::backdrop {
    background: #0d0d126b;
    animation: appear 120ms ease-out;
  }
  @keyframes appear {
    from {
      opacity: 0;
    }
  }
  dialog.window {
    width: calc(100vw / var(--zoom, 1));
    max-width: none;
    min-height: calc(100vh / var(--zoom, 1));
    max-height: none;
    border-radius: 0;
    box-shadow: none;
    animation: none;
  }
  .content {
    display: flex;
    gap: 16px;
    padding: 22px 22px 6px;
    overflow: auto;
  }
  .texts {
    flex: 1;
    min-width: 0;
    overflow-wrap: anywhere;
    white-space: pre-line;
    user-select: text;
    cursor: auto;
  }
  svg {
    flex: none;
  }
  h1 {
    margin: 1px 0 0;
    font-size: 15px;
    line-height: 1.35;
    font-weight: 600;
  }
  p {
    margin: 6px 0 0;
  }
  .detail {
    color: var(--quiet-text);
  }
  label {
    display: flex;
    align-items: center;
    gap: 8px;
    margin-top: 14px;
    user-select: none;
    cursor: default;
  }
  input {
    margin: 0;
    accent-color: var(--accent);
  }
  footer {
    flex: none;
    display: flex;
    flex-direction: row-reverse;
    gap: 8px;
    padding: 16px 22px 20px;
    overflow: hidden;
  }
  footer .button {
    flex: none;
    white-space: nowrap;
  }
  footer.stacked {
    flex-direction: column;
  }
  footer.stacked .button {
    white-space: normal;
  }
`;
