import { createHash } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { withoutSourceMap } from './source-map-comment';

const COMPILER = 'esbuild';
const OPTIONS = { format: 'cjs', target: 'chrome120', sourcemap: 'inline' } as const;

export interface CompiledModule {
  readonly code: string;
  /** Leads back from the code to its source. */
  readonly map?: object;
}

/**
 * Compiles modules of packages that somebody is working on. A text is compiled once; what became of
 * it stays on disk, for all windows and all later starts.
 */
export class CompileCache {
  private readonly folder: string;

  constructor(configDirPath: string) {
    this.folder = join(
      configDirPath,
      'compile-cache',
      ...(isRootForSomebodyElse() ? ['root'] : []),
    );
  }

  async compile(path: string, text: string): Promise<CompiledModule> {
    return withoutSourceMap(await this.compiledText(path, text));
  }

  private async compiledText(path: string, text: string): Promise<string> {
    // Only there where the program runs from its sources, as it does in developer mode.
    const { transform, version } = await import('esbuild');
    const settings = digest([COMPILER, version, JSON.stringify(OPTIONS)].join('\0'));
    const entry = join(this.folder, COMPILER, settings, `${digest(text)}.js`);
    const known = await readFile(entry, 'utf8').catch(() => null);
    if (known !== null) return known;

    const { code } = await transform(text, {
      ...OPTIONS,
      loader: loaderOf(path),
      sourcefile: path,
    });
    await mkdir(dirname(entry), { recursive: true, mode: 0o700 });
    // Two processes may be at the same module.
    const temporary = `${entry}.${process.pid}`;
    await writeFile(temporary, code, { mode: 0o600 });
    await rename(temporary, entry);
    return code;
  }
}

function digest(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}

function loaderOf(path: string): 'ts' | 'tsx' | 'jsx' | 'js' {
  if (path.endsWith('.tsx')) return 'tsx';
  if (path.endsWith('.jsx')) return 'jsx';
  return path.endsWith('.ts') ? 'ts' : 'js';
}

/** What root writes there the person could not remove later. */
function isRootForSomebodyElse(): boolean {
  const { SUDO_USER } = process.env;
  return userInfo().username === 'root' && Boolean(SUDO_USER) && SUDO_USER !== 'root';
}
