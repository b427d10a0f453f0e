import { OnlineStatusStore } from '../../flux/stores/online-status-store';

/** As the database's worker words them. Nothing that is to be stored is to blame for these. */
const STORAGE_FAULT =
  /SQLITE_(FULL|IOERR|NOMEM|CANTOPEN|READONLY|BUSY|CORRUPT|NOTADB)|QuotaExceeded|worker error/;

const UNTIL_NEXT_TRY_MS = 10_000;

/**
 * Stores something as soon as the browser has room for it, and tells the person meanwhile. Fails only for
 * what is wrong with the thing itself.
 */
export async function storeWhenPossible<T>(accountId: string, store: () => Promise<T>): Promise<T> {
  for (let tries = 0; ; tries++) {
    try {
      const result = await store();
      if (tries > 0) OnlineStatusStore.onSyncProcessStateReceived({ accountId, diskError: false });
      return result;
    } catch (error) {
      if (!STORAGE_FAULT.test((error as Error).message)) throw error;
      console.error('[quenby] mail cannot be stored:', (error as Error).message);
      OnlineStatusStore.onSyncProcessStateReceived({ accountId, diskError: true });
      await new Promise(resolve => setTimeout(resolve, UNTIL_NEXT_TRY_MS));
    }
  }
}
