import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { StyleCompiler } from '../app/src/browser/style-compiler';
import { coreImportPaths } from '../app/src/themes/core-stylesheets';
import { bundlePageModule } from './page-module';

const app = fileURLToPath(new URL('../app', import.meta.url));
const pages = fileURLToPath(new URL('pages', import.meta.url));
const ORIGIN = 'http://styles.test';

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
};

export interface StylePage {
  readonly page: Page;
  /** Draws one of its views in a theme, which is named by its folder. */
  show(view: 'mailbox' | 'controls', themeFolder: string): Promise<void>;
  close(): Promise<void>;
}

/**
 * All controls on one page, with a mailbox that only looks like one: to judge colours, type and
 * distances without starting the program.
 */
export async function openStylePage(): Promise<StylePage> {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-styles-'));
  const compiler = new StyleCompiler({ resourcePath: app, configDirPath: folder });
  const { drawIcons, iconPaths } = await buildStep('draw-icons');
  const { copyFonts } = await buildStep('copy-fonts');
  await Promise.all([drawIcons(folder), copyFonts(folder)]);

  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const content = `<!doctype html><link rel="stylesheet" href="fonts/inter.css"><body class="platform-linux"></body>`;
  await page.route(`${ORIGIN}/**`, async route => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/') return route.fulfill({ contentType: 'text/html', body: content });
    return route.fulfill({
      contentType: TYPES[extname(pathname)],
      body: await readFile(join(folder, pathname)),
    });
  });
  await page.goto(ORIGIN);
  await page.addScriptTag({ content: await bundlePageModule('testing/pages/controls.tsx') });
  return {
    page,
    async show(view, themeFolder) {
      await page.evaluate(([view, images]) => (globalThis as any).tested.show(view, images), [
        view,
        iconPaths(),
      ] as const);
      const theme = join(app, 'internal_packages', themeFolder, 'styles');
      const importPaths = [theme, ...coreImportPaths(app)];
      const paths = [join(app, 'static/style/index.less'), join(pages, 'controls.less')];
      const text = await readFile(paths[1]!, 'utf8');
      const css = [
        compiler.compile({ paths: [paths[0]!], importPaths, isRTL: false })[paths[0]!],
        compiler.compile({ paths: [paths[1]!], importPaths, isRTL: false, text })[paths[1]!],
      ].map(result => {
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
