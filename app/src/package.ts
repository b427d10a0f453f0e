import type { LoadablePackageFolder, PackageModule } from './packages/package-folder';
import { isValidPackageName } from './packages/package-name';
import { stylesheetsToLoad } from './packages/package-stylesheets';
import type { Disposable } from './utils/disposable';

export { isValidPackageName };

/** The manifest, as far as the client reads it. Everything in it was written by its author. */
export interface PackageManifest {
  readonly name: string;
  readonly displayName?: string;
  /** The main module below the folder; its extension may be missing. */
  readonly main?: string;
  /** An object tells it by the types of windows. */
  readonly syncInit?: boolean | Readonly<Record<string, boolean>>;
  readonly windowTypes?: Readonly<Record<string, boolean>>;
  readonly theme?: string;
  readonly isOptional?: boolean;
  readonly isIdentityRequired?: boolean;
  readonly isDefault?: boolean;
  readonly engines?: Readonly<Record<string, unknown>>;
  readonly [other: string]: unknown;
}

/** The folder is no package. */
class NoPackageJSONError extends Error {}

class InvalidPackageNameError extends Error {
  constructor(directory: string) {
    super(
      `Plugin in ${directory} has an invalid or missing "name" field. Names must match /^[a-zA-Z0-9._-]+$/.`,
    );
  }
}

/** Behind every package's own style sheets, so that a theme has the last word. */
const STYLE_PRIORITY = { package: 0, theme: 1 };

/** One package of features, or a theme: its manifest, and what it brings into the window. */
export class Package {
  static readonly NoPackageJSONError = NoPackageJSONError;
  static readonly InvalidPackageNameError = InvalidPackageNameError;

  readonly directory: string;
  readonly json: PackageManifest;
  readonly name: string;
  readonly displayName: string;
  readonly windowTypes: Readonly<Record<string, boolean>>;
  /** What the last activation has registered. */
  disposables: Disposable[] = [];

  constructor(private readonly folder: LoadablePackageFolder) {
    if (!folder.manifestText) throw new NoPackageJSONError();
    this.directory = folder.directory;
    this.json = JSON.parse(folder.manifestText);
    if (!isValidPackageName(this.json?.name)) throw new InvalidPackageNameError(folder.directory);
    this.name = this.json.name;
    this.displayName = this.json.displayName || this.name;
    this.windowTypes = this.json.windowTypes || { default: true };
  }

  /** Whether it starts together with such a window, and not a while later. */
  startsWith(windowType: string): boolean {
    const { syncInit } = this.json;
    return Boolean(typeof syncInit === 'object' ? syncInit?.[windowType] : syncInit);
  }

  /** Fails when any part fails; what had been registered by then stays in `disposables`. */
  activate(): void {
    this.loadKeymaps();
    this.loadMenus();
    this.loadStylesheets();
    const main = this.mainModule();
    if (!main) return;
    main.activate();
    if (isObject(main.config)) {
      AppEnv.config.setSchema(this.name, { type: 'object', properties: main.config });
    } else if (isObject(main.configDefaults)) {
      AppEnv.config.setDefaults(this.name, main.configDefaults);
    }
    main.activateConfig?.();
  }

  deactivate(): void {
    this.disposeAll();
    this.mainModule()?.deactivate();
  }

  disposeAll(): void {
    for (const disposable of this.disposables) disposable.dispose();
    this.disposables = [];
  }

  loadKeymaps(): void {
    for (const [name, text] of Object.entries(this.folder.keymaps)) {
      const path = `${this.directory}/keymaps/${name}`;
      this.disposables.push(AppEnv.keymaps.loadKeymap(path, text));
    }
  }

  loadMenus(): void {
    for (const text of Object.values(this.folder.menus)) {
      const { menu } = JSON.parse(text) ?? {};
      if (menu) this.disposables.push(AppEnv.menu.add(menu));
    }
  }

  loadStylesheets(): void {
    const priority = STYLE_PRIORITY[this.isTheme() ? 'theme' : 'package'];
    for (const sourcePath of this.stylesheets()) {
      const css = AppEnv.themes.cssContentsOfStylesheet(sourcePath);
      this.disposables.push(AppEnv.styles.addStyleSheet(css, { sourcePath, priority }));
    }
  }

  /** The paths of those that an activation loads. */
  stylesheets(): string[] {
    return stylesheetsToLoad(this.folder.styles).map(
      name => `${this.getStylesheetsPath()}/${name}`,
    );
  }

  getStylesheetsPath(): string {
    return `${this.directory}/styles`;
  }

  isTheme(): boolean {
    return Boolean(this.json.theme);
  }

  isOptional(): boolean {
    return Boolean(this.json.isOptional);
  }

  isIdentityRequired(): boolean {
    return Boolean(this.json.isIdentityRequired);
  }

  isDefault(): boolean {
    return Boolean(this.json.isDefault);
  }

  /** Whether its author says that it was made for this client, or for its former name. */
  isEngineSet(): boolean {
    return hasEngine(this.json);
  }

  private mainModule(): PackageModule | undefined {
    return this.json.main ? this.folder.loadMain(this.json.main) : undefined;
  }
}

export function hasEngine({ engines }: Partial<PackageManifest>): boolean {
  return Boolean(engines?.quenby || engines?.pellamy);
}

function isObject(value: unknown): value is Record<string, any> {
  return typeof value === 'object' && value !== null;
}
