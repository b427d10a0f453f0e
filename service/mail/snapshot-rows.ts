import type Sqlite from 'better-sqlite3';
import type { SnapshotMarker } from './snapshot-marker';

interface Step {
  readonly modelClass: string;
  /** Higher ones come first. */
  readonly rank: string;
}

/** What is needed to show the mailbox comes first, and of that the newest. */
const STEPS: readonly Step[] = [
  ...['Folder', 'Label', 'Calendar', 'ContactBook'].map(modelClass => ({ modelClass, rank: '0' })),
  { modelClass: 'Thread', rank: 'IFNULL(lastMessageReceivedTimestamp, 0)' },
  { modelClass: 'Message', rank: 'IFNULL(date, 0)' },
  ...['ContactGroup', 'Contact', 'Event', 'Todo'].map(modelClass => ({ modelClass, rank: '0' })),
];

const OBJECTS_PER_LINE = 500;

export interface SnapshotPiece {
  readonly line: string;
  /** Everything up to here. */
  readonly position: Omit<SnapshotMarker, 'head'>;
}

/**
 * All rows behind a position, as lines of the engine. The rows are joined as text: to read and write
 * each would take many times as long.
 */
export function* snapshotPieces(
  database: Sqlite.Database,
  after?: Omit<SnapshotMarker, 'head'>,
): Generator<SnapshotPiece> {
  for (const [step, { modelClass, rank }] of STEPS.entries()) {
    if (after && step < after.step) continue;
    const from = after?.step === step ? after : { rank: Infinity, id: '' };
    const rows = database
      .prepare(
        `SELECT id, ${rank} AS rank FROM ${modelClass}
          WHERE ${rank} < ? OR (${rank} = ? AND id > ?) ORDER BY rank DESC, id`,
      )
      .all(from.rank, from.rank, from.id) as { id: string; rank: number }[];
    const data = database
      .prepare(
        modelClass === 'Message'
          ? // Drafts come with their texts, as far as these have been fetched.
            `SELECT IFNULL((SELECT json_set(data, '$.body', value) FROM MessageBody
                WHERE MessageBody.id = Message.id AND draft != 0), data)
              FROM Message WHERE id = ?`
          : `SELECT data FROM ${modelClass} WHERE id = ?`,
      )
      .pluck();
    for (let start = 0; start < rows.length; start += OBJECTS_PER_LINE) {
      const some = rows.slice(start, start + OBJECTS_PER_LINE);
      const objects = some.map(({ id }) => data.get(id) as string).join();
      const last = some.at(-1)!;
      yield {
        line: `{"type":"persist","modelClass":"${modelClass}","modelJSONs":[${objects}]}`,
        position: { step, rank: last.rank, id: last.id },
      };
    }
  }
}
