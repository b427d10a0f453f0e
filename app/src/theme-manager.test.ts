/*
 * Runs the real theme manager, style manager and Less compiler against a small program written to
 * disk, with the host's answers replaced by stubs. Opening a page activates the theme and then
 * loads the client's sheets, after which a test changes settings or sends system events and looks
 * at the body's class and the compiled colour. That colour shows which theme's variables went into
 * the sheets. The page and the manager are shared variables, so each test has to open its own page
 * first.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../testing/page-in-process';
import { stubDocument } from '../../testing/stub-document';
import { StyleCompiler } from './browser/style-compiler';
import type { StyleRequest } from './platform/style-requests';
import type { ThemeManager } from './theme-manager';

/** A program whose only sheet shows its one variable, and themes that change it. */
const FILES = {
  'static/style/index.less': `@import 'ui-variables'; body { color: @ink }`,
  'static/style/email-frame.less': `@import 'ui-variables';
    .ignore-in-parent-frame body { color: @ink }`,
  'static/style/base/ui-variables.less': '@ink: black;',
  'internal_packages/ui-dark/styles/ui-variables.less': '@ink: white;',
  'internal_packages/ui-taiga/styles/ui-variables.less': '@ink: green;',
  'internal_packages/ui-coded/styles/ui-variables.less': '@ink: red;',
  'internal_packages/ui-misnamed/styles/ui-variables.less': '@ink: @missing;',
  'internal_packages/ui-broken/styles/index.less': 'a {\n b: @missing }',
};

let page: PageInProcess;
let themes: ThemeManager;

async function open(core: object, isSystemDark = false) {
  page = await PageInProcess.open({ settings: { core } });
  stubDocument();
  vi.stubGlobal('getComputedStyle', document.defaultView!.getComputedStyle);
  // People clone into any folder.
  const resourcePath = join(page.folder, 'Mes téléchargements #1');
  for (const [path, text] of Object.entries(FILES)) {
    const file = join(resourcePath, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
  const options = { resourcePath, configDirPath: page.folder, safeMode: false };
  const compiler = new StyleCompiler(options);
  // Compile requests go to the real compiler and are answered at once, as the manager expects. Any
  // other synchronous question gets the darkness of the system, which the manager asks for in its
  // constructor.
  Object.assign(window.quenbyHost!, {
    sendSync: (channel: string, request: StyleRequest) =>
      channel === 'styles:compile' ? compiler.compile(request) : isSystemDark,
    invoke: async () => '#ff8800',
  });
  Object.assign(window.quenbyHost!.boot, { app: { styles: { importPaths: [], results: {} } } });

  // Modules are loaded afresh for each page, after the host and the globals are in place.
  // Otherwise a later test would get the instances that were set up for an earlier page.
  vi.resetModules();
  const { StyleManager } = await import('./style-manager');
  const { ThemeManager } = await import('./theme-manager');
  const { Package } = await import('./package');
  const packages = ['automatic', 'light', 'dark', 'taiga', 'coded', 'misnamed', 'broken'].map(
    kind => {
      const name = `ui-${kind}`;
      const directory = join(resourcePath, 'internal_packages', name);
      // Light, automatic and coded themes need no index sheet here. The light one has no files at
      // all, so its black comes from the client's own variables.
      const styles = Object.keys(FILES).filter(path => path.includes(`/${name}/`));
      return new Package({
        directory,
        manifestText: JSON.stringify({ name, theme: 'ui', main: name === 'ui-coded' && 'main' }),
        keymaps: {},
        menus: {},
        styles: styles.map(path => basename(path)),
        // Reached by ui-coded, whose manifest names a main file. The manager catches what
        // activation throws, so the theme's colours still apply.
        loadMain() {
          throw new Error('There is no such file');
        },
      });
    },
  );
  // Has to be there before the static sheets are loaded, since the manager adds them through
  // AppEnv.
  Object.assign(AppEnv, { styles: new StyleManager() });
  const packageManager = {
    getAvailablePackages: () => packages,
    discoverNewThemes: async () => {},
    getPackageNamed: (wanted: string) => packages.find(({ name }) => name === wanted),
  };
  themes = new ThemeManager({ ...options, packageManager });
  Object.assign(AppEnv, { themes });
  themes.activateThemePackage();
  themes.loadStaticStylesheets();
}
afterEach(() => page.close());
afterAll(removePagePrograms);

/** What the window shows: its theme, and the colour that this has compiled into the sheets. */
const look = () => [
  [...document.body.classList].at(-1),
  /color: (\w+)/.exec(document.querySelector('managed-styles')!.textContent!)![1],
];

// The class and the colour can come from different themes. With ui-misnamed the class stays, but
// its missing variable breaks the sheet, which is then compiled again with the light theme's paths
// and turns out black. With ui-gone no package is found, so both come from the light theme, even
// on a dark system.
it.each([
  ['follows a dark system', {}, true, ['theme-ui-dark', 'white']],
  ['follows a light system', {}, false, ['theme-ui-light', 'black']],
  [
    'takes the chosen dark theme',
    { appearance: { darkThemeName: 'ui-taiga' } },
    true,
    ['theme-ui-taiga', 'green'],
  ],
  ['keeps a fixed theme', { theme: 'ui-taiga' }, true, ['theme-ui-taiga', 'green']],
  ['does without the code of a theme', { theme: 'ui-coded' }, true, ['theme-ui-coded', 'red']],
  [
    'has its own colours where a theme names one that is missing',
    { theme: 'ui-misnamed' },
    true,
    ['theme-ui-misnamed', 'black'],
  ],
  ['falls back when the theme is gone', { theme: 'ui-gone' }, true, ['theme-ui-light', 'black']],
])('%s', async (_, core, isSystemDark, expected) => {
  await open(core, isSystemDark);
  expect(look()).toEqual(expected);
});

it('turns dark with the system, unless the person has chosen a theme', async () => {
  await open({});
  const changed = vi.fn();
  themes.onDidChangeActiveThemes(changed);
  page.tell('system-dark-mode-changed', true);
  expect([look(), changed.mock.calls.length]).toEqual([['theme-ui-dark', 'white'], 1]);
  expect(themes.getEmailTextColor()).toBe('rgb(255, 255, 255)');
  // The theme is known, so the manager waits for nothing and has recompiled when this call
  // returns. That is the second change.
  themes.setActiveTheme('ui-light');
  // With a fixed theme these events update what is known of the system but recompile nothing, so
  // the count stays at 2.
  page.tell('system-dark-mode-changed', false);
  page.tell('system-dark-mode-changed', true);
  expect([look(), changed.mock.calls.length]).toEqual([['theme-ui-light', 'black'], 2]);
  // The colour was remembered as white above; activating another theme clears it, so it is
  // measured again.
  expect(themes.getEmailTextColor()).toBe('rgb(0, 0, 0)');
});

it('stays with the light theme where that was asked for', async () => {
  await open({ theme: 'ui-dark' });
  themes.forceBaseTheme();
  // The setting still triggers a recompile, but a forced base theme is chosen before the setting
  // is looked at.
  themes.setActiveTheme('ui-taiga');
  expect(look()).toEqual(['theme-ui-light', 'black']);
});

it('adds the accent colour of the system behind all other sheets, for those who want it', async () => {
  await open({ theme: 'ui-dark', appearance: { useSystemAccent: true } });
  const last = () => AppEnv.styles.getStyleElements().at(-1)!;
  // The first colour arrives through a promise, so the sheet may not be there yet when the page
  // has opened.
  await vi.waitFor(() => expect(last().sourcePath).toBe('system-accent:dynamic'));
  page.tell('system-accent-color-changed', '#0088ff');
  expect(last().textContent).toContain('--system-accent: oklch(from #0088ff ');
  // Switching it off disposes of the accent sheet, so the last sheet is now a different one.
  page.config.set('core.appearance.useSystemAccent', false);
  expect(last().textContent).not.toContain('--system-accent');
});

it('goes on without a sheet that is broken, and tells the main process', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await open({ theme: 'ui-broken' });
  // The theme's own sheet fails with the light theme's paths too and ends up empty. The client's
  // sheet does not depend on it and keeps its black.
  expect(look()).toEqual(['theme-ui-broken', 'black']);
  // The error has a line number, so the report says 'compiling' rather than 'loading' and puts
  // that line before the message.
  expect(page.sent).toContainEqual([
    'encountered-theme-error',
    {
      message: expect.stringMatching(
        /^Error compiling Less stylesheet: .*ui-broken.styles.index.less$/,
      ),
      detail: 'Line number: 2\nvariable @missing is undefined',
    },
  ]);
});
