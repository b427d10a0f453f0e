import type { DatabaseOptions, QueryAnswer } from '../../app/src/platform/host-requests';
import type { Lane, Query, ReaderKind } from './query';
import { ReaderLane, type ReaderFiles } from './reader-lane';

/**
 * Reads the mail database for the windows, away from every event loop that somebody waits for. Each
 * window has its own lanes: the long query of one never holds up another.
 */
export class DatabaseReaders {
  private readonly lanes = new Map<string, ReaderLane>();
  private isClosed = false;

  constructor(private readonly files: ReaderFiles) {}

  /** Starts a reader ahead for the next window, which would have to wait for it. */
  prepare(): void {
    if (this.isClosed) return;
    const spare = new ReaderLane(this.files, 'foreground');
    this.lanes.set(SPARE, spare);
    spare.ask(FIRST_QUERY).catch(() => {}); // told to the window that asks next
  }

  /** Rejects when the database cannot be read. Queries need not wait for this. */
  async open(windowId: number, { keepsBackgroundReader }: DatabaseOptions = {}): Promise<void> {
    if (keepsBackgroundReader) this.laneOf(windowId, 'background', 'lasting');
    await this.query(windowId, 'foreground', FIRST_QUERY);
  }

  async query(windowId: number, lane: Lane, query: Query): Promise<QueryAnswer> {
    return this.laneOf(windowId, lane).ask(query);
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

  private laneOf(windowId: number, lane: Lane, kind: ReaderKind = lane): ReaderLane {
    if (this.isClosed) throw new Error('The database has been closed');
    const key = keyOf(windowId, lane);
    const reader = this.lanes.get(key) ?? this.takeSpare(kind) ?? new ReaderLane(this.files, kind);
    this.lanes.set(key, reader);
    return reader;
  }

  private takeSpare(kind: ReaderKind): ReaderLane | undefined {
    const spare = kind === 'foreground' ? this.lanes.get(SPARE) : undefined;
    if (spare) this.lanes.delete(SPARE);
    return spare;
  }
}

const SPARE = 'spare';
const FIRST_QUERY: Query = { sql: 'SELECT 1 FROM sqlite_master', values: [] };

const keyOf = (windowId: number, lane: Lane) => `${windowId} ${lane}`;
