/** What a registration gives back: disposing it undoes the registration, once. */
export class Disposable {
  constructor(private undo: (() => void) | null) {}

  dispose(): void {
    const undo = this.undo;
    this.undo = null;
    undo?.();
  }
}
