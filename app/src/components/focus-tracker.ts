export interface FocusListener {
  /** Focus has come from elsewhere. */
  focusIn(event: FocusEvent): void;
  /** Focus has gone elsewhere, and stays there. With the element that had it last. */
  focusOut(lastElement: EventTarget | null): void;
  changed(isFocused: boolean): void;
}

/** Menus and buttons take the focus for a moment and give it back: nobody has left by then. */
const FRAMES_UNTIL_LOST = 10;

/** Knows whether the focus is in a region, which a glance elsewhere does not change. */
export class FocusTracker {
  private isFocused = false;
  private lastElement: EventTarget | null = null;
  /** The element that got the focus first, until it is certain that the region has lost it. */
  private losingTo: Element | null = null;
  private framesLeft = 0;

  constructor(
    private readonly region: HTMLElement,
    private readonly listener: FocusListener,
  ) {
    region.addEventListener('focusin', this.focusIn);
    region.addEventListener('focusout', this.focusOut);
    window.addEventListener('browser-window-blur', this.windowBlur);
    if (region.contains(document.activeElement)) this.setFocused(true);
  }

  dispose(): void {
    this.losingTo = null;
    this.region.removeEventListener('focusin', this.focusIn);
    this.region.removeEventListener('focusout', this.focusOut);
    window.removeEventListener('browser-window-blur', this.windowBlur);
  }

  private readonly focusIn = (event: FocusEvent) => {
    this.lastElement = event.target;
    this.losingTo = null;
    if (!this.isFocused) this.listener.focusIn(event);
    this.setFocused(true);
  };

  private readonly focusOut = (event: FocusEvent) => {
    this.lastElement = event.target;
    this.losingTo = event.relatedTarget as Element | null;
    if (this.framesLeft === 0) requestAnimationFrame(this.countDown);
    this.framesLeft = FRAMES_UNTIL_LOST;
  };

  private readonly countDown = () => {
    this.framesLeft = this.losingTo ? this.framesLeft - 1 : 0;
    if (this.framesLeft > 0) requestAnimationFrame(this.countDown);
    else this.confirmLoss();
  };

  private confirmLoss() {
    // Whoever presses Tab twice is further on by now, and writes there: without a caret nothing comes.
    const { activeElement } = document;
    if (!this.losingTo || !this.isFocused || this.region.contains(activeElement)) return;
    const selection = document.getSelection();
    if (selection?.focusNode && !activeElement?.parentNode?.contains(selection.focusNode)) {
      selection.empty();
    }
    this.losingTo = null;
    this.listener.focusOut(this.lastElement);
    this.setFocused(false);
  }

  private readonly windowBlur = () => this.setFocused(false);

  private setFocused(isFocused: boolean) {
    if (this.isFocused === isFocused) return;
    this.isFocused = isFocused;
    this.listener.changed(isFocused);
  }
}
