import type init from '@sqlite.org/sqlite-wasm';

export type Sqlite = Awaited<ReturnType<typeof init>>;
export type FilePool = Awaited<ReturnType<Sqlite['installOpfsSAHPoolVfs']>>;
export type OpenDatabase = InstanceType<Sqlite['oo1']['DB']>;

/** What SQLite says of a file that nothing can make good again. */
export const DAMAGED = /SQLITE_(CORRUPT|NOTADB)/;

export const pathOf = (dbName: string) => `/${dbName}.sqlite`;

/** Also removes what SQLite has left beside the file. */
export function unlink(pool: FilePool, path: string): void {
  for (const name of pool.getFileNames()) {
    if (name === path || name.startsWith(`${path}-`)) pool.unlink(name);
  }
}
