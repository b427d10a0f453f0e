import type { Model } from '../app/src/flux/models/model';
import type { PageInProcess } from './page-in-process';

/** Changes mail as the sync engine does: first in the database, then it tells the stores. */
export interface MailChanges {
  persist(...models: readonly Model[]): void;
  unpersist(...models: readonly Model[]): void;
  close(): void;
}

/** For the modules that the test has loaded last, which have a registry of classes of their own. */
export async function mailChangesIn(page: PageInProcess): Promise<MailChanges> {
  const { ModelDatabase } = await import('./model-database');
  const { DatabaseStore } = await import('../app/src/flux/stores/database-store');
  const { DatabaseChangeRecord } = await import('../app/src/flux/stores/database-change-record');
  const database = new ModelDatabase(page.folder);
  const tell = (change: ReturnType<typeof database.persist>) =>
    DatabaseStore.trigger(new DatabaseChangeRecord({ ...change, objectsRawJSON: [] } as never));
  return {
    persist: (...models) => void tell(database.persist(...models)),
    unpersist: (...models) => void tell(database.unpersist(...models)),
    close: () => database.close(),
  };
}
