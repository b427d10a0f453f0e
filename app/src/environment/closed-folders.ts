import type { DatabaseChangeRecord } from '../flux/stores/database-change-record';
import { hub } from '../global/hub';

const ENABLED_ACCOUNTS = 'core.mcp.enabledAccounts';

interface FolderNews {
  readonly id: string;
  readonly aid?: string;
  /** The id that it had before it was renamed. */
  readonly was?: string;
}

/**
 * A renamed folder has another id, and what the person has closed to assistants stays closed. The sync
 * engines find such folders before the assistants' own package is there.
 */
export function keepRenamedFoldersClosed(): void {
  hub().DatabaseStore.listen(({ objectClass, objectsRawJSON }: DatabaseChangeRecord) => {
    if (objectClass !== 'Folder') return;
    for (const folder of objectsRawJSON as unknown as readonly FolderNews[]) follow(folder);
  });
}

function follow({ id, aid = '', was }: FolderNews): void {
  if (was === undefined) return;
  const accounts = AppEnv.config.get(ENABLED_ACCOUNTS) ?? {};
  const excluded: readonly string[] = accounts[aid]?.excludedFolderIds ?? [];
  if (!excluded.includes(was) || excluded.includes(id)) return;
  // Its mail goes by the former id for a while.
  const excludedFolderIds = [...excluded, id];
  AppEnv.config.set(ENABLED_ACCOUNTS, {
    ...accounts,
    [aid]: { ...accounts[aid], excludedFolderIds },
  });
}
