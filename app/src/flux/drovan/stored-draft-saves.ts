import { filesBridge } from '../../platform/files-bridge';

/** A task that saves a draft, in its JSON form. */
export interface DraftSave {
  readonly id: string;
  /** Of the account. */
  readonly aid: string;
  readonly headerMessageId: string;
  readonly draft: object;
  readonly __cls: 'SyncbackDraftTask';
}

/** Why such a task is over although no sync engine has got it: the draft waits on disk for the next one. */
export const WAITS_FOR_ENGINE = 'waits-for-engine';

const pathFor = (accountId: string) => `${AppEnv.getConfigDirPath()}/drovan-${accountId}.drafts`;

/** Those that no engine of the account has answered, the latest last. */
export async function readDraftSaves(accountId: string): Promise<readonly DraftSave[]> {
  const path = pathFor(accountId);
  if (!(await filesBridge.exists(path))) return [];
  return JSON.parse(await filesBridge.readText(path)) as DraftSave[];
}

export function writeDraftSaves(accountId: string, saves: readonly DraftSave[]): Promise<void> {
  return filesBridge.replace(pathFor(accountId), JSON.stringify(saves));
}
