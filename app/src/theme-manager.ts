import { LessCompileCache, type StyleSheetError } from './compile-cache-less';
import { localized } from './intl';
import type { Package } from './package';
import type { PackageManager } from './packages/package-manager';
import { ipcBridge } from './platform/ipc';
import type { ManagedStyle } from './style-manager';
import { CORE_STYLESHEETS, stylesheetCandidates } from './themes/core-stylesheets';
import { styleTagsForPaper } from './themes/styles-for-paper';
import {
  AUTOMATIC_THEME_NAME,
  configuredDarkTheme,
  configuredLightTheme,
  configuredTheme,
  LIGHT_THEME_NAME,
  themeToShow,
} from './themes/theme-choice';
import { Disposable } from './utils/disposable';
import { Emitter } from './utils/emitter';

export { AUTOMATIC_THEME_NAME, DARK_THEME_NAME, LIGHT_THEME_NAME } from './themes/theme-choice';

export interface ThemeManagerOptions {
  readonly packageManager: Pick<
    PackageManager,
    'getAvailablePackages' | 'getPackageNamed' | 'discoverNewThemes'
  >;
  readonly resourcePath: string;
  readonly configDirPath: string;
  readonly safeMode: boolean;
}

const CORE_PRIORITY = -1;
const ACCENT_PRIORITY = 2;
/**
 * Lightness at which a colour has a contrast of 4.5 to 1: below white letters and on light paper, and as text
 * on dark paper. Many systems have brighter or darker accents.
 */
const LIGHTEST_ON_LIGHT = 0.53;
const DARKEST_ON_DARK = 0.7;

const ACCENT_SOURCE = 'system-accent:dynamic';

/**
 * Gives the window its look: the client's own style sheets, and one theme, whose variables are
 * compiled into every sheet of the window.
 */
export class ThemeManager {
  private readonly packageManager: ThemeManagerOptions['packageManager'];
  private readonly resourcePath: string;
  private readonly safeMode: boolean;
  private readonly emitter = new Emitter<{ 'did-change-active-themes': [] }>();
  private readonly lessCache: LessCompileCache;
  private readonly staticSheets = new Map<string, Disposable>();
  private activeThemePackage: Package | null = null;
  private baseThemeOnly = false;
  /** Whether the desktop around us is dark, whatever theme the person has chosen here. */
  isSystemDark: boolean;
  private systemAccentColor: string | null = null;
  private accentSheet: Disposable | null = null;
  /** Depends on the theme, and takes a layout to find out. */
  private emailTextColor: string | null = null;

  constructor({ packageManager, resourcePath, configDirPath, safeMode }: ThemeManagerOptions) {
    this.packageManager = packageManager;
    this.resourcePath = resourcePath;
    this.safeMode = safeMode;
    this.isSystemDark = Boolean(ipcBridge.sendSync('get-system-dark-mode-sync'));
    const importPaths = this.getImportPaths();
    this.lessCache = new LessCompileCache({ configDirPath, resourcePath, importPaths });
    this.followSettings();
    this.followSystem();
  }

  getConfiguredThemeName(): string {
    return configuredTheme(AppEnv.config.get('core'), this.isPlainStart());
  }

  isAutomaticModeSelected(): boolean {
    return !this.baseThemeOnly && this.getConfiguredThemeName() === AUTOMATIC_THEME_NAME;
  }

  /** For good, in this window. */
  forceBaseTheme(): void {
    this.baseThemeOnly = true;
    this.updateThemePackageAndRecomputeLESS();
  }

  updateThemePackageAndRecomputeLESS(): void {
    this.lessCache.setImportPaths(this.getImportPaths());
    // All at once: the window stands still for each question to the main process.
    const present = managedLessSheets().map(({ sourcePath }) => sourcePath!);
    this.lessCache.prepare([...present, ...this.getActiveTheme().stylesheets()]);
    this.activateThemePackage();
    this.recompile(managedLessSheets());
    this.emitter.emit('did-change-active-themes');
  }

  /** For whoever works on the client's styles. */
  reloadCoreStyles(): void {
    console.log('Reloading /static and /internal_packages to incorporate LESS changes');
    const folders = ['static', 'internal_packages'].map(name => `${this.resourcePath}/${name}/`);
    const isOurs = ({ sourcePath }: ManagedStyle) =>
      folders.some(folder => sourcePath!.startsWith(folder));
    const sheets = managedLessSheets().filter(isOurs);
    this.lessCache.forget();
    this.lessCache.prepare(sheets.map(({ sourcePath }) => sourcePath!));
    this.recompile(sheets);
  }

  onDidChangeActiveThemes(callback: () => void): Disposable {
    return new Disposable(this.emitter.on('did-change-active-themes', callback));
  }

  getBaseTheme(): Package {
    return this.packageManager.getPackageNamed(LIGHT_THEME_NAME)!;
  }

  getActiveTheme(): Package {
    if (this.baseThemeOnly) return this.getBaseTheme();
    return this.packageManager.getPackageNamed(this.nameOfTheme()) ?? this.getBaseTheme();
  }

  getConfiguredLightThemeName(): string {
    return configuredLightTheme(AppEnv.config.get('core'));
  }

  getConfiguredDarkThemeName(): string {
    return configuredDarkTheme(AppEnv.config.get('core'));
  }

  setLightTheme(packageName: string): void {
    AppEnv.config.set('core.appearance.lightThemeName', packageName);
  }

  setDarkTheme(packageName: string): void {
    AppEnv.config.set('core.appearance.darkThemeName', packageName);
  }

  /** The one that the person has chosen, which may be the automatic one. */
  getActiveThemeSetting(): Package {
    if (this.baseThemeOnly) return this.getBaseTheme();
    return (
      this.packageManager.getPackageNamed(this.getConfiguredThemeName()) ?? this.getBaseTheme()
    );
  }

  getAvailableThemes(): Package[] {
    return this.packageManager.getAvailablePackages().filter(one => one.isTheme());
  }

  /** In every window, since the setting is shared. */
  setActiveTheme(packageName: string): void {
    AppEnv.config.set('core.theme', packageName);
  }

  activateThemePackage(): void {
    const next = this.getActiveTheme();
    if (next === this.activeThemePackage) return;
    const former = this.activeThemePackage;
    if (former) withoutItsFailure(former, () => former.deactivate());
    withoutItsFailure(next, () => next.activate());
    const { classList } = document.body;
    classList.remove(...[...classList].filter(name => name.startsWith('theme-')));
    classList.add(`theme-${this.getBaseTheme().name}`, `theme-${next.name}`);
    this.emailTextColor = null;
    this.activeThemePackage = next;
  }

  /** The theme's files come first, so that they take the place of the client's. */
  getImportPaths(theme = this.getActiveTheme()): string[] {
    return [theme, this.getBaseTheme()].map(each => each.getStylesheetsPath());
  }

  /** The system's accent colour, for the style sheets to use. */
  applySystemAccent(): void {
    this.accentSheet?.dispose();
    this.accentSheet = null;
    const color = this.systemAccentColor;
    if (!color || AppEnv.config.get('core.appearance.useSystemAccent') === false) return;
    const css = `:root {
  --system-accent: oklch(from ${color} min(l, ${LIGHTEST_ON_LIGHT}) c h);
  --system-accent-dark: color-mix(in srgb, var(--system-accent), black 10%);
  --system-accent-text: light-dark(
    var(--system-accent),
    oklch(from ${color} max(l, ${DARKEST_ON_DARK}) c h)
  );
}`;
    this.accentSheet = AppEnv.styles.addStyleSheet(css, {
      sourcePath: ACCENT_SOURCE,
      priority: ACCENT_PRIORITY,
    });
  }

  /** One of the client's own. The path begins at its sources; its extension may be missing. */
  requireStylesheet(path: string): void {
    const sourcePath = this.resolveStylesheetPath(path);
    if (!sourcePath) throw new Error(localized("Could not find a file at path '%@'", path));
    const css = this.cssContentsOfStylesheet(sourcePath);
    const sheet = AppEnv.styles.addStyleSheet(css, { sourcePath, priority: CORE_PRIORITY });
    this.staticSheets.set(sourcePath, sheet);
  }

  loadStaticStylesheets(): void {
    for (const name of CORE_STYLESHEETS) this.requireStylesheet(`${this.resourcePath}/${name}`);
  }

  resolveStylesheetPath(path: string): string | undefined {
    const absolute = path.startsWith('/') ? path : `${this.resourcePath}/src/${path}`;
    const candidates = extensionOf(absolute) ? [absolute] : stylesheetCandidates(absolute);
    this.lessCache.prepare(candidates);
    return candidates.find(candidate => this.lessCache.has(candidate));
  }

  cssContentsOfStylesheet(path: string): string {
    const extension = extensionOf(path);
    if (extension === '.less') return this.cssContentsOfLessStylesheet(path);
    if (extension === '.css') return this.lessCache.read(path);
    throw new Error(
      localized('Quenby does not support stylesheets with the extension: %@', extension),
    );
  }

  /** Without the theme when this breaks it: the person is asked whether to go on like that. */
  cssContentsOfLessStylesheet(path: string): string {
    try {
      return this.lessCache.read(path);
    } catch (error) {
      const { message, line } = error as StyleSheetError;
      const isInText = line !== undefined;
      const report = {
        message: `Error ${isInText ? 'compiling' : 'loading'} Less stylesheet: ${path}`,
        detail: isInText ? `Line number: ${line}\n${message}` : message,
      };
      console.error(report.message, report.detail);
      ipcBridge.send('encountered-theme-error', report);
      return this.cssWithoutTheme(path);
    }
  }

  /** One wrong variable breaks all sheets, and nobody could find their way in a window without any. */
  private cssWithoutTheme(path: string): string {
    const sheets = new LessCompileCache({
      configDirPath: AppEnv.getConfigDirPath(),
      resourcePath: this.resourcePath,
      importPaths: this.getImportPaths(this.getBaseTheme()),
    });
    try {
      return sheets.read(path);
    } catch {
      return ''; // it is broken itself
    }
  }

  /** As the person's own messages have it under this theme. */
  getEmailTextColor(): string {
    if (this.emailTextColor) return this.emailTextColor;
    const frame = document.createElement('span');
    frame.className = 'ignore-in-parent-frame';
    const body = document.createElement('body');
    frame.append(body);
    document.body.append(frame);
    this.emailTextColor = getComputedStyle(body).color;
    frame.remove();
    return this.emailTextColor;
  }

  /** All that the window has, as markup in the colours of the light theme: paper is white. */
  styleTagsForPaper(): string {
    const ofTheme = new Set(this.getActiveTheme().stylesheets());
    const sheets = AppEnv.styles.getStyleElements();
    const light = new LessCompileCache({
      configDirPath: AppEnv.getConfigDirPath(),
      resourcePath: this.resourcePath,
      importPaths: [this.getBaseTheme().getStylesheetsPath()],
    });
    return styleTagsForPaper(
      sheets.filter(one => !ofTheme.has(one.sourcePath ?? '')),
      light,
    );
  }

  private followSettings() {
    const { config } = AppEnv;
    const change = () => void this.followChoice();
    const changeAutomatic = () => {
      if (this.isAutomaticModeSelected()) change();
    };
    config.onDidChange('core.theme', change);
    config.onDidChange('core.appearance.lightThemeName', changeAutomatic);
    config.onDidChange('core.appearance.darkThemeName', changeAutomatic);
    config.onDidChange('core.appearance.useSystemAccent', () => this.applySystemAccent());
  }

  private async followChoice() {
    const isKnown = this.packageManager.getPackageNamed(this.nameOfTheme()) !== undefined;
    if (!isKnown) await this.packageManager.discoverNewThemes();
    this.updateThemePackageAndRecomputeLESS();
  }

  private followSystem() {
    const takeAccent = (color: string | null) => {
      this.systemAccentColor = color;
      this.applySystemAccent();
    };
    ipcBridge.on('system-accent-color-changed', (_event, color) => takeAccent(color));
    void ipcBridge.invoke('get-system-accent-color').then(takeAccent);
    ipcBridge.on('system-dark-mode-changed', (_event, isDark) => {
      this.isSystemDark = Boolean(isDark);
      if (this.isAutomaticModeSelected()) this.updateThemePackageAndRecomputeLESS();
    });
  }

  private nameOfTheme(): string {
    return themeToShow(AppEnv.config.get('core'), {
      isPlainStart: this.isPlainStart(),
      isSystemDark: this.isSystemDark,
    });
  }

  private recompile(sheets: readonly ManagedStyle[]) {
    for (const sheet of sheets) sheet.textContent = this.cssContentsOfStylesheet(sheet.sourcePath!);
  }

  /** A start without the person's additions looks as we made it. */
  private isPlainStart(): boolean {
    return this.safeMode || AppEnv.inSpecMode();
  }
}

/** Whatever is wrong with a theme beside its styles, the window has to open. */
function withoutItsFailure({ name }: Package, work: () => void) {
  try {
    work();
  } catch (error) {
    console.error(`A part of the theme ${name} has failed`, error);
  }
}

function managedLessSheets(): ManagedStyle[] {
  return [...document.head.querySelectorAll<ManagedStyle>('[source-path$=".less"]')];
}

function extensionOf(path: string): string {
  return /[^/](\.[^./]*)$/.exec(path)?.[1] ?? '';
}
