/** A tool call that has ended. */
export interface AuditEntry {
  /** Milliseconds since 1970. */
  readonly timestamp: number;
  readonly toolName: string;
  /** The beginning of the arguments as JSON. */
  readonly params: string;
  readonly resultSummary: string;
  readonly durationMs: number;
}

const MOST_ENTRIES = 50;
const LONGEST_PARAMS = 200;
const LONGEST_SUMMARY = 100;

let entries: readonly AuditEntry[] = [];
const listeners = new Set<() => void>();

/** The last calls, oldest first. */
export function getAuditLog(): readonly AuditEntry[] {
  return entries;
}

/** Returns what ends the listening. */
export function onAuditLogChanged(callback: () => void): () => void {
  const listener = () => callback();
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function clearAuditLog(): void {
  replace([]);
}

export function noteCall({ params, resultSummary, ...call }: AuditEntry): void {
  const entry = {
    ...call,
    params: params.slice(0, LONGEST_PARAMS),
    resultSummary: resultSummary.slice(0, LONGEST_SUMMARY),
  };
  replace([...entries, entry].slice(-MOST_ENTRIES));
}

function replace(next: readonly AuditEntry[]): void {
  entries = next;
  for (const listener of [...listeners]) listener();
}
