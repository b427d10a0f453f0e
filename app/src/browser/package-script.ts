import { readFile, readdir } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { Script } from 'node:vm';
import { isSourceForm } from '../packages/source-forms';
import { CompileCache, type CompiledModule } from './compile-cache';
import { sourceMapComment } from './source-map-comment';

const PARAMETERS = 'exports, require, module, __filename, __dirname';

interface PackageScriptOptions {
  readonly configDirPath: string;
  readonly devMode: boolean;
}

/**
 * All modules of a package as one script, since no page may run code that it gets as text. It puts
 * each of them as a function into a table, where `UserModules` finds them.
 */
export async function packageScript(
  directory: string,
  options: PackageScriptOptions,
): Promise<string> {
  const compiler = options.devMode ? new CompileCache(options.configDirPath) : null;
  const paths = await modulePaths(directory);
  const modules = await Promise.all(paths.map(path => moduleFunction(path, compiler)));

  let script = `(window.quenbyPackages ??= {})[${JSON.stringify(directory)}] = {\n`;
  const sections: object[] = [];
  for (const [index, { code, map }] of modules.entries()) {
    script += `${JSON.stringify(relative(directory, paths[index]!))}:\n`;
    // A function's head has a line of its own.
    const line = script.split('\n').length;
    if (map) sections.push({ offset: { line, column: 0 }, map });
    script += `${code},\n`;
  }
  script += '};\n';
  return sections.length > 0 ? script + sourceMapComment({ version: 3, sections }) : script;
}

/** Null instead of a function: nobody has compiled the module, and the window says so. */
async function moduleFunction(
  path: string,
  compiler: CompileCache | null,
): Promise<CompiledModule> {
  const text = await readFile(path, 'utf8');
  if (path.endsWith('.json')) return { code: checkedFunction(`module.exports = ${text}`, path) };
  if (!isSourceForm(path)) return { code: checkedFunction(text, path) };
  if (!compiler) return { code: 'null' };
  try {
    const { code, map } = await compiler.compile(path, text);
    return { code: checkedFunction(code, path), map };
  } catch (error) {
    return { code: throwing(error as Error) };
  }
}

/** One broken module must not take the whole script with it. */
function checkedFunction(text: string, path: string): string {
  const code = `function (${PARAMETERS}) {\n${text}\n}`;
  try {
    new Script(`(${code})`, { filename: path });
    return code;
  } catch (error) {
    return throwing(error as Error);
  }
}

function throwing({ message }: Error): string {
  return `function () { throw new SyntaxError(${JSON.stringify(message)}); }`;
}

/** Libraries and hidden folders of whoever works on the package are no part of it. */
async function modulePaths(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const paths = entries
    .filter(({ name }) => name !== 'node_modules' && !name.startsWith('.'))
    .map(entry => {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) return modulePaths(path);
      return entry.isFile() && (/\.js(on)?$/.test(path) || isSourceForm(path)) ? [path] : [];
    });
  return (await Promise.all(paths)).flat();
}
