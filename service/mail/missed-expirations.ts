import type { MessageJSON, ThreadJSON } from '../../engine/model-json';
import type { MailboxEngine } from './mailbox-engine';

/** Whoever heard of it has cleared it by then. */
const GRACE = 60;

/**
 * Tells browsers once more of moments that have passed and on which nobody has acted. The line about one
 * can have come while the browser was reading the mailbox, and snoozed mail would sleep for ever. Only the
 * engine knows when that is: before it reminds of an answer, it looks whether one has come.
 */
export function repeatMissedExpirations(engine: MailboxEngine): void {
  const limit = Date.now() / 1000 - GRACE;
  for (const modelClass of ['Thread', 'Message'] as const) {
    const modelJSONs = engine.database
      .objects<MessageJSON | ThreadJSON>(
        `SELECT data FROM ${modelClass} WHERE id IN (SELECT id FROM ModelPluginMetadata)`,
      )
      .filter(({ id }) => engine.toldExpirations.has(id))
      .filter(({ metadata }) =>
        metadata.some(({ value }) => {
          const expiration = Number(value?.['expiration']) || Infinity;
          return expiration < limit && !value?.['serverScheduled'];
        }),
      );
    if (modelJSONs.length === 0) continue;
    engine.publish({ type: 'metadata-expiration', modelClass, modelJSONs });
  }
}
