import { localized } from '../intl';
import { dialogBridge } from '../platform/dialog-bridge';
import type { PackageModule } from './package-folder';
import { isSourceForm, SOURCE_SUFFIXES } from './source-forms';

interface LoadedModule {
  exports: any;
}

/** The text of a CommonJS module, as a function of what such a module can name. */
type ModuleFunction = (
  this: unknown,
  exports: unknown,
  require: (name: string) => unknown,
  module: LoadedModule,
  __filename: string,
  __dirname: string,
) => void;

/** By path below the package's folder. Null: the module must be compiled first. */
export type ModuleTable = Readonly<Record<string, ModuleFunction | null>>;

declare global {
  interface Window {
    /**
     * The modules of the person's own packages, by folder. The main process serves each package as a
     * script that puts itself here: no page may run code that comes as text.
     */
    quenbyPackages?: Record<string, ModuleTable>;
  }
}

/** What packages may name beside their own files. */
const SHARED_MODULES: Readonly<Record<string, () => unknown>> = {
  'quenby-exports': () => require('quenby-exports'),
  'quenby-component-kit': () => require('quenby-component-kit'),
  'quenby-observables': () => require('quenby-observables'),
  'quenby-store': () => require('quenby-store'),
};

const ENDINGS = ['', '.js', '.json', ...SOURCE_SUFFIXES];

/** The code of one of the person's own packages. */
export class UserModules {
  private readonly loaded = new Map<string, LoadedModule>();

  constructor(private readonly directory: string) {}

  loadMain(main: string): PackageModule {
    return this.load(main, '', `the package in ${this.directory}`);
  }

  private load(name: string, folder: string, asker: string): any {
    const path = this.find(pathFrom(folder, name));
    if (!path) throw new Error(`Cannot find module '${name}', which ${asker} requires`);
    const known = this.loaded.get(path);
    if (known) return known.exports;
    const run = this.table[path];
    const filename = `${this.directory}/${path}`;
    if (!run) return refuseSource(filename);

    const module: LoadedModule = { exports: {} };
    this.loaded.set(path, module);
    const ownFolder = path.split('/').slice(0, -1).join('/');
    const require = (other: string) => this.require(other, ownFolder, filename);
    try {
      run.call(
        module.exports,
        ...([module.exports, require, module, filename] as const),
        `${this.directory}/${ownFolder}`,
      );
    } catch (error) {
      // Half a module must not pass for a whole one when it is asked for again.
      this.loaded.delete(path);
      throw error;
    }
    return module.exports;
  }

  private require(name: string, folder: string, asker: string): unknown {
    if (Object.hasOwn(SHARED_MODULES, name)) return SHARED_MODULES[name]!();
    if (/^\.{0,2}\//.test(`${name}/`)) return this.load(name, folder, asker);
    throw new Error(
      `Cannot find module '${name}', which ${asker} requires: packages may only use ${Object.keys(SHARED_MODULES).join(', ')} and files of their own`,
    );
  }

  private find(path: string): string | undefined {
    const bases = [path, path ? `${path}/index` : 'index'];
    return bases
      .flatMap(base => ENDINGS.map(ending => base + ending))
      .find(candidate => Object.hasOwn(this.table, candidate));
  }

  private get table(): ModuleTable {
    const table = window.quenbyPackages?.[this.directory];
    if (!table) throw new Error(`The code in ${this.directory} could not be loaded`);
    return table;
  }
}

/** A relative path, written without "." and "..". */
function pathFrom(folder: string, name: string): string {
  const parts: string[] = [];
  for (const part of `${folder}/${name}`.split('/')) {
    if (part === '..') parts.pop();
    else if (part !== '.' && part !== '') parts.push(part);
  }
  return parts.join('/');
}

let hasToldOfSource = false;

function refuseSource(filename: string): never {
  if (isSourceForm(filename) && !hasToldOfSource) {
    hasToldOfSource = true;
    void dialogBridge.showMessageBox({
      type: 'error',
      message: localized('Plugin must be compiled'),
      detail: `${localized('Quenby no longer includes a compiler that could prepare plugins while it loads them. Please ask the developer of this plugin to compile it before publishing it.')}\n\nFile: ${filename}`,
      buttons: [localized('Okay')],
      cancelId: 0,
    });
  }
  throw new Error(
    `Cannot load ${filename}: Quenby no longer includes a compiler, and plugins must be compiled before they are published.`,
  );
}
