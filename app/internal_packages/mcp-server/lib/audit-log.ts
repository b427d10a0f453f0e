/** A tool call that has ended. */
export interface AuditEntry {
  /** Milliseconds since 1970. */
  readonly timestamp: number;
  readonly toolName: string;
  /** The beginning of the arguments as JSON. */
  readonly params: string;
  readonly resultSummary: string;
  readonly durationMs: number;
  /** The tool can do more than read. */
  readonly changes?: boolean;
}

/** Of each kind: whoever was talked into sending mail could else hide it behind harmless calls. */
const MOST_ENTRIES = 50;
const LONGEST_PARAMS = 200;
const LONGEST_SUMMARY = 100;

const STORAGE_KEY = 'quenby.mcp-changes';

let entries: readonly AuditEntry[] = storedChanges();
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
  const kind = entries.filter(({ changes }) => changes === entry.changes);
  const dropped = kind.length < MOST_ENTRIES ? undefined : kind[0];
  replace([...entries.filter(each => each !== dropped), entry]);
}

/** What assistants have changed or sent is still told after a restart. */
function storedChanges(): readonly AuditEntry[] {
  try {
    return JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
  } catch {
    return [];
  }
}

function replace(next: readonly AuditEntry[]): void {
  entries = next;
  localStorage.setItem(STORAGE_KEY, JSON.stringify(next.filter(({ changes }) => changes)));
  for (const listener of [...listeners]) listener();
}
