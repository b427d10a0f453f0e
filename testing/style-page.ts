import { readFileSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { StyleCompiler } from '../app/src/browser/style-compiler';
import { coreImportPaths } from '../app/src/themes/core-stylesheets';
import { installedBrowser } from './installed-browser';
import { bundlePageModule } from './page-module';

const app = fileURLToPath(new URL('../app', import.meta.url));
const pages = fileURLToPath(new URL('pages', import.meta.url));
const ORIGIN = 'http://styles.test';

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
};

export interface ThemedPage {
  readonly page: Page;
  /** Uses the styles of every window in a theme, which is named by its folder. */
  useTheme(themeFolder: string, ownSheet?: string): Promise<void>;
  close(): Promise<void>;
}

export interface StylePage extends Pick<ThemedPage, 'page' | 'close'> {
  /** Draws one of its views in a theme, which is named by its folder. */
  show(view: 'mailbox' | 'controls', themeFolder: string): Promise<void>;
}

/**
 * All controls on one page, with a mailbox that only looks like one: to judge colours, type and
 * distances without starting the program.
 */
export async function openStylePage(): Promise<StylePage> {
  const { page, useTheme, close } = await openThemedPage('testing/pages/controls.tsx');
  const { iconPaths } = await buildStep('draw-icons');
  return {
    page,
    async show(view, themeFolder) {
      await page.evaluate(([view, images]) => (globalThis as any).tested.show(view, images), [
        view,
        iconPaths(),
      ] as const);
      await useTheme(themeFolder, join(pages, 'controls.less'));
    },
    close,
  };
}

/**
 * A page with our icons, fonts and styles, for what is seen of a part of the client.
 *
 * @param modulePath from the project's root; its exports are the page's global `tested`
 */
export async function openThemedPage(modulePath: string): Promise<ThemedPage> {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-styles-'));
  const compiler = new StyleCompiler({ resourcePath: app, configDirPath: folder });
  const { drawIcons } = await buildStep('draw-icons');
  const { copyFonts } = await buildStep('copy-fonts');
  await Promise.all([drawIcons(folder), copyFonts(folder)]);

  const browser = await chromium.launch(installedBrowser);
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const content = `<!doctype html><link rel="stylesheet" href="fonts/inter.css"><body class="platform-linux"></body>`;
  await page.route(`${ORIGIN}/**`, async route => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/') return route.fulfill({ contentType: 'text/html', body: content });
    const body = await readFile(join(folder, pathname)).catch(() => null);
    if (!body) return route.fulfill({ status: 404 });
    return route.fulfill({ contentType: TYPES[extname(pathname)], body });
  });
  await page.goto(ORIGIN);
  await page.addScriptTag({ content: await bundlePageModule(modulePath) });
  return {
    page,
    async useTheme(themeFolder, ownSheet) {
      const theme = join(app, 'internal_packages', themeFolder, 'styles');
      const importPaths = [theme, ...coreImportPaths(app)];
      const sheets = [join(app, 'static/style/index.less'), ...(ownSheet ? [ownSheet] : [])];
      const css = sheets.map((path, index) => {
        const text = index > 0 ? readFileSync(path, 'utf8') : undefined;
        const result = compiler.compile({ paths: [path], importPaths, isRTL: false, text })[path];
        if (result && 'css' in result) return result.css;
        throw new Error(`A style sheet of ${themeFolder} is broken: ${JSON.stringify(result)}`);
      });
      await page.evaluate(text => {
        const style = document.querySelector('style') ?? document.createElement('style');
        style.textContent = text;
        document.head.append(style);
        return document.fonts.ready.then(() => {});
      }, css.join('\n'));
    },
    async close() {
      await browser.close();
      await rm(folder, { recursive: true });
    },
  };
}

/** The build is written in plain JavaScript. */
const buildStep = (name: string) => import(`../scripts/${name}.mjs`);
