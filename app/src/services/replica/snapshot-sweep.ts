/**
 * What was deleted elsewhere while this browser was away. It is all that lay here when a snapshot began
 * and that the snapshot did not bring; the list of it outlives the page, like the snapshot's progress.
 */
import type { Statement } from '../../flux/models/database-rows';
import type { ModelJSON } from '../../flux/models/utils/model-json';
import type { Delta } from '../../flux/models/engine-protocol';
import type { BrowserDatabase } from '../browser-database';
import { undeliveredDrafts } from './local-drafts';
import { applyDrovanDeltas } from './replica-writer';
import { writeInTurn } from './write-queue';

/** Folders go last: by them an account is known that is to be removed whole. */
export const SWEPT_CLASSES = [
  ...'Thread Message Contact ContactBook ContactGroup Calendar Event Todo'.split(' '),
  ...'Label Folder'.split(' '),
];

const SWEEP_CHUNK = 250;
/** So many may always go. */
const SWEEP_MAX_SAFE_ABSOLUTE = 100;
/** Beyond that, a snapshot that lacks more has been cut short rather than emptied. */
const SWEEP_MAX_SAFE_FRACTION = 0.5;

/** Everything of the account is under suspicion until the snapshot brings it. */
export async function beginSweep(webDb: BrowserDatabase, accountId: string): Promise<void> {
  await writeInTurn(webDb, async () => {
    await webDb.batch([endStatement(accountId)]);
    for (const modelClass of SWEPT_CLASSES) {
      const sql = `INSERT INTO _quenby_missing (accountId, modelClass, id)
        SELECT accountId, ?, id FROM \`${modelClass}\` WHERE accountId = ?`;
      await webDb.run(sql, [modelClass, accountId]);
    }
  });
}

/** For lines of a snapshot, to be stored with them. */
export function deliveryStatements(accountId: string, lines: readonly Delta[]): Statement[] {
  return lines.map(({ modelClass, modelJSONs }) => ({
    sql: `DELETE FROM _quenby_missing WHERE accountId = ? AND modelClass = ?
      AND id IN (SELECT value FROM json_each(?))`,
    values: [accountId, modelClass, JSON.stringify(modelJSONs.map(json => json?.id))],
  }));
}

/** After a complete snapshot. Resolves with the number of objects that are gone. */
export async function sweepAccountAfterSnapshot(
  webDb: BrowserDatabase,
  accountId: string,
): Promise<number> {
  let deleted = 0;
  for (const modelClass of SWEPT_CLASSES) {
    const [counts] = await webDb.all(
      `SELECT (SELECT COUNT(*) FROM \`${modelClass}\` WHERE accountId = ?) AS count,
        (SELECT COUNT(*) FROM \`${modelClass}\` WHERE id IN
          (SELECT id FROM _quenby_missing WHERE accountId = ? AND modelClass = ?)) AS missing`,
      [accountId, accountId, modelClass],
    );
    const { count, missing } = counts as Record<'count' | 'missing', number>;
    if (missing > SWEEP_MAX_SAFE_ABSOLUTE && missing > count * SWEEP_MAX_SAFE_FRACTION) {
      console.warn(
        `[snapshot] not sweeping ${modelClass}: snapshot accounts for only ${count - missing} of ${count} local rows, which reads as a truncated snapshot rather than deletions`,
      );
      continue;
    }
    deleted += await deleteMissing(webDb, accountId, modelClass);
  }
  return deleted;
}

/** Deletes what is still under suspicion, but for drafts that are nowhere else. Resolves with the number. */
export async function deleteMissing(
  webDb: BrowserDatabase,
  accountId: string,
  modelClass: string,
): Promise<number> {
  const undelivered = new Set(await undeliveredDrafts(webDb, accountId));
  let deleted = 0;
  let last = '';
  for (;;) {
    const rows = await webDb.all(
      `SELECT missing.id, data FROM _quenby_missing AS missing
        LEFT JOIN \`${modelClass}\` AS stored ON stored.id = missing.id
        WHERE missing.accountId = ? AND modelClass = ? AND missing.id > ?
        ORDER BY missing.id LIMIT ${SWEEP_CHUNK}`,
      [accountId, modelClass, last],
    );
    if (rows.length === 0) return deleted;
    last = rows.at(-1)!['id'] as string;
    const modelJSONs = rows
      .filter(({ data }) => data !== null)
      .map(({ data }) => JSON.parse(data as string) as ModelJSON)
      .filter(({ hMsgId }) => !undelivered.has(hMsgId as string));
    if (modelJSONs.length === 0) continue;
    await applyDrovanDeltas(webDb, [{ type: 'unpersist', modelClass, modelJSONs }]);
    deleted += modelJSONs.length;
  }
}

/** Nothing is under suspicion any more. */
export const endStatement = (accountId: string): Statement => ({
  sql: 'DELETE FROM _quenby_missing WHERE accountId = ?',
  values: [accountId],
});
