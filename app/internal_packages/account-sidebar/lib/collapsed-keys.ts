import { DatabaseStore, type DatabaseChangeRecord } from 'quenby-exports';
import { QuenbyStore } from 'quenby-store';

/** Which entries and sections of the sidebar are closed, by their id or title. Saved with the window. */
class CollapsedKeysStore extends QuenbyStore {
  constructor() {
    super();
    this.listenTo(DatabaseStore, this.followRenamedFolders);
  }

  /** @param isUsual what counts until the person has opened or closed it */
  isCollapsed(key: string, isUsual: boolean): boolean {
    return saved()[key] ?? isUsual;
  }

  set(key: string, isCollapsed: boolean): void {
    if (saved()[key] === isCollapsed) return;
    saved()[key] = isCollapsed;
    this.trigger();
  }

  /** They have another id. */
  private followRenamedFolders({ objectClass, objectsRawJSON }: DatabaseChangeRecord): void {
    if (objectClass !== 'Folder') return;
    for (const { id, was } of objectsRawJSON as readonly { id: string; was?: string }[]) {
      const isCollapsed = was === undefined ? undefined : saved()[was];
      if (isCollapsed !== undefined) this.set(id, isCollapsed);
    }
  }
}

const saved = (): Record<string, boolean> => (AppEnv.savedState.sidebarKeysCollapsed ??= {});

export const CollapsedKeys = new CollapsedKeysStore();
