import type { Lane, Query, QueryAnswer } from './query';
import { ReaderLane, type ReaderFiles } from './reader-lane';

/**
 * Reads the mail database for the windows, away from every event loop that somebody waits for. Each
 * window has its own lanes: the long query of one never holds up another.
 */
export class DatabaseReaders {
  private readonly lanes = new Map<string, ReaderLane>();
  private isClosed = false;

  constructor(private readonly files: ReaderFiles) {}

  async query(windowId: number, lane: Lane, query: Query): Promise<QueryAnswer> {
    if (this.isClosed) throw new Error('The database has been closed');
    const key = keyOf(windowId, lane);
    let reader = this.lanes.get(key);
    if (!reader) this.lanes.set(key, (reader = new ReaderLane(this.files, lane)));
    return reader.ask(query);
  }

  async closeWindow(windowId: number): Promise<void> {
    const keys = (['foreground', 'background'] as const).map(lane => keyOf(windowId, lane));
    const readers = keys.map(key => this.lanes.get(key));
    for (const key of keys) this.lanes.delete(key);
    await Promise.all(readers.map(reader => reader?.close()));
  }

  /** To be awaited before the database files are deleted. Nothing is read afterwards. */
  async close(): Promise<void> {
    this.isClosed = true;
    await Promise.all([...this.lanes.values()].map(lane => lane.close()));
    this.lanes.clear();
  }
}

const keyOf = (windowId: number, lane: Lane) => `${windowId} ${lane}`;
