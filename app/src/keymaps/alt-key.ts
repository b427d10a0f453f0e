/** A key that was let go while another program had the focus is forgotten after this. */
const FORGET_AFTER_MS = 3000;

export const ALT_KEY_STATE_CHANGE = 'alt-key-state-change';

/** Whether Alt is held: some controls offer something else then. */
export class AltKey {
  isDown = false;
  private forgetting: ReturnType<typeof setTimeout> | undefined;

  /** Learns it from everything that the person does in this window. */
  follow(): void {
    const note = (event: KeyboardEvent | MouseEvent) => this.note(event.altKey);
    for (const type of ['keydown', 'keyup', 'click'] as const) {
      window.addEventListener(type, note, { capture: true, passive: true });
    }
  }

  note(isDown: boolean): void {
    if (isDown === this.isDown) return;
    this.isDown = isDown;
    document.dispatchEvent(new Event(ALT_KEY_STATE_CHANGE));
    clearTimeout(this.forgetting);
    if (isDown) this.forgetting = setTimeout(() => this.note(false), FORGET_AFTER_MS);
  }
}
