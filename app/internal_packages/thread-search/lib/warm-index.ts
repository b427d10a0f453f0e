import { DatabaseStore, Platform } from 'quenby-exports';

/** Few enough that a search hardly has to wait when it comes in between. */
const ROWS_AT_ONCE = 10_000;

let hasBegun = false;

/**
 * Reads through the index of all mail while the person is still typing. Otherwise the first search
 * after the start would have to wait for it.
 */
export async function warmIndex(): Promise<void> {
  if (hasBegun || Platform.isBrowser()) return;
  hasBegun = true;
  const ask = (sql: string) => DatabaseStore._query(sql, [], true);
  try {
    const rows = await ask('SELECT rowid FROM ThreadSearch ORDER BY rowid DESC LIMIT 1');
    const [newest] = rows as readonly { readonly rowid: number }[];
    for (let last = newest?.rowid ?? 0; last > 0; last -= ROWS_AT_ONCE) {
      const range = `rowid BETWEEN ${last - ROWS_AT_ONCE + 1} AND ${last}`;
      await ask(`SELECT COUNT(content_id) FROM ThreadSearch WHERE ${range}`);
    }
  } catch (error) {
    console.warn('[search] The index could not be read ahead of the first search', error);
  }
}
