import { notAvailableYet } from '../platform/missing-operations';

/** The browser build's copy of the database, which a worker keeps. */
export interface BrowserDatabase {
  readonly persistent: boolean;
  all(sql: string, values?: readonly unknown[]): Promise<Record<string, unknown>[]>;
  run(sql: string, values?: readonly unknown[]): Promise<{ readonly changes: number }>;
  batch(
    statements: readonly { readonly sql: string; readonly values?: readonly unknown[] }[],
  ): Promise<{ readonly changes: number }>;
  exec(sql: string): Promise<void>;
  close(): void;
  wipe(): Promise<boolean>;
}

export function openBrowserDatabase(_name: string, _workerUrl: string): Promise<BrowserDatabase> {
  return notAvailableYet('openBrowserDatabase');
}

export function browserSchemaStatements(): readonly string[] {
  return notAvailableYet('browserSchemaStatements');
}
