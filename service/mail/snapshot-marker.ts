/** How far a snapshot has been read, as the client gives it back. */
export interface SnapshotMarker {
  /** The head of the log before the first row was read: what changed later is told by the stream. */
  readonly head: number;
  /** The place in the order of classes. */
  readonly step: number;
  /** Of the last row, where the order goes on. */
  readonly rank: number;
  readonly id: string;
}

export function writeMarker({ head, step, rank, id }: SnapshotMarker): string {
  return Buffer.from(JSON.stringify([head, step, rank, id])).toString('base64url');
}

/** undefined for a text that is none of ours. */
export function readMarker(text: string): SnapshotMarker | undefined {
  try {
    const [head, step, rank, id] = JSON.parse(Buffer.from(text, 'base64url').toString()) as [
      ...unknown[],
    ];
    const areNumbers = [head, step, rank].every(number => Number.isFinite(number));
    if (!areNumbers || typeof id !== 'string') return undefined;
    return { head, step, rank, id } as SnapshotMarker;
  } catch {
    return undefined;
  }
}
