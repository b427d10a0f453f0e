/**
 * Lets Node run our TypeScript as it is: `node --import ./scripts/typescript.mjs file.ts`.
 * For programs of the developers; what people run is built.
 */
import { existsSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { register } from 'node:module';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { isMainThread } from 'node:worker_threads';
import { transform } from 'esbuild';
import { root } from './project.mjs';

// Node loads this file twice: here, and in the thread that answers the questions below.
if (isMainThread) register(import.meta.url);

const { compilerOptions } = JSON.parse(readFileSync(join(root, 'tsconfig.json'), 'utf8'));

const endings = ['.ts', '.tsx', '/index.ts'];

/** Our imports have no endings, and a few have names instead of paths. */
export function resolve(specifier, context, next) {
  const [named] = compilerOptions.paths[specifier] ?? [];
  if (named) return next(pathToFileURL(join(root, named)).href, context);
  if (!specifier.startsWith('.') || !context.parentURL) return next(specifier, context);
  const path = fileURLToPath(new URL(specifier, context.parentURL));
  const ending = endings.find(each => existsSync(path + each));
  return next(ending ? pathToFileURL(path + ending).href : specifier, context);
}

export async function load(url, context, next) {
  const [, loader] = /\.(tsx?|json)$/.exec(url) ?? [];
  if (!loader) return next(url, context);
  const sourcefile = fileURLToPath(url);
  const { code } = await transform(await readFile(sourcefile, 'utf8'), {
    loader,
    sourcefile,
    format: 'esm',
    target: 'node20',
    sourcemap: 'inline',
    keepNames: true,
    tsconfigRaw: { compilerOptions },
  });
  return { format: 'module', source: code, shortCircuit: true };
}
