import { QuenbyStore } from 'quenby-store';

/** Which entries and sections of the sidebar are closed, by their id or title. Saved with the window. */
class CollapsedKeysStore extends QuenbyStore {
  /** @param isUsual what counts until the person has opened or closed it */
  isCollapsed(key: string, isUsual: boolean): boolean {
    return saved()[key] ?? isUsual;
  }

  set(key: string, isCollapsed: boolean): void {
    if (saved()[key] === isCollapsed) return;
    saved()[key] = isCollapsed;
    this.trigger();
  }
}

const saved = (): Record<string, boolean> => (AppEnv.savedState.sidebarKeysCollapsed ??= {});

export const CollapsedKeys = new CollapsedKeysStore();
