/** What a window knows of a package's folder before it runs any of its code. */
export interface PackageFolder {
  /** The absolute path. */
  readonly directory: string;
  /** The text of its `package.json`; null when there is none that can be read. */
  readonly manifestText: string | null;
  /** File name to text, for every JSON file in `keymaps`. */
  readonly keymaps: Readonly<Record<string, string>>;
  /** The same for `menus`. */
  readonly menus: Readonly<Record<string, string>>;
  /** The names of all files in `styles`. */
  readonly styles: readonly string[];
}

/** A package's folder with the way to its code. */
export interface LoadablePackageFolder extends PackageFolder {
  /** The main module that the manifest names. Loaded at most once per window. */
  loadMain(main: string): PackageModule;
}

/** What the window calls of a package's main module. */
export interface PackageModule {
  activate(): void;
  deactivate(): void;
  /** Settings of the package: the properties of an object schema, or plain default values. */
  readonly config?: unknown;
  readonly configDefaults?: unknown;
  activateConfig?(): void;
}
