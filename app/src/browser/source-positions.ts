import { readFile } from 'node:fs/promises';
import { SourceMap } from 'node:module';
import { join } from 'node:path';
import type { ScriptPosition } from '../platform/application-requests';
import { withoutSourceMap } from './source-map-comment';
import type { UserPackages } from './user-packages';

/** Where somebody wrote what runs at a place of a page's script. Fails when nobody knows. */
export async function sourcePosition(
  { url, line, column }: ScriptPosition,
  packages: UserPackages,
  resourcePath: string,
): Promise<Omit<ScriptPosition, 'url'>> {
  const { pathname } = new URL(url);
  const script = await packages.scriptAt(pathname);
  const map = script
    ? withoutSourceMap(script).map
    : JSON.parse(await readFile(join(resourcePath, 'static', `${pathname}.map`), 'utf8'));
  // Its lines and columns begin with 0, those of errors with 1.
  const entry = new SourceMap(map).findEntry(line - 1, column - 1);
  if (!('originalLine' in entry)) throw new Error(`${url} has no source at ${line}:${column}`);
  return { line: entry.originalLine + 1, column: entry.originalColumn + 1 };
}
