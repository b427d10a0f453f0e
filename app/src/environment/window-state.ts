import type { LoadSettings } from './load-settings';
import { readSavedState, writeSavedState, type SavedWindowState } from './saved-window-state';
import { WindowFacts } from './window-facts';

/** Adds what the windows of a type remember from one time to the next. */
export class RememberingWindow extends WindowFacts {
  /** Whoever needs a key owns it, and saves when it matters. */
  savedState!: SavedWindowState;

  getWindowStateKey(): string {
    return `window-state-${this.getWindowType()}`;
  }

  saveWindowState(): void {
    writeSavedState(this.getWindowStateKey(), this.savedState);
  }

  storeColumnWidth({ id, width }: { id: string; width: number }): void {
    this.columnWidths()[id] = width;
  }

  getColumnWidth(id: string): number | undefined {
    return this.columnWidths()[id];
  }

  storeThreadListVerticalHeight(height: number): void {
    this.savedState.threadListVerticalHeight = height;
  }

  getThreadListVerticalHeight(): number | undefined {
    return this.savedState.threadListVerticalHeight;
  }

  protected override becomeWindow(settings: LoadSettings) {
    super.becomeWindow(settings);
    // Otherwise the first thing that it saves would replace what others of its type remember.
    this.savedState = { ...this.savedState, ...readSavedState(this.getWindowStateKey()) };
  }

  private columnWidths(): Record<string, number> {
    return (this.savedState.columnWidths ??= {});
  }
}
