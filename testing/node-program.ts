import { rm } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const root = fileURLToPath(new URL('..', import.meta.url));

export interface NodeProgram {
  readonly path: string;
  remove(): Promise<void>;
}

/**
 * Builds one of our programs for a test that starts it as a process of its own.
 *
 * @param entry its main module, from the project's root
 */
export async function buildNodeProgram(entry: string): Promise<NodeProgram> {
  // Below node_modules, where the program finds its libraries.
  const path = `${root}node_modules/.cache/quenby/${randomUUID()}.mjs`;
  await build({
    absWorkingDir: root,
    entryPoints: [entry],
    outfile: path,
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
    keepNames: true,
    logLevel: 'warning',
  });
  return { path, remove: () => rm(path, { force: true }) };
}
