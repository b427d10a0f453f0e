/** Loads the page file that `SPIKE_HTML` names without a screen, and succeeds when its probes do. */
import { setTimeout } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright-core';
import { installedChromium } from '../../host/installed-chromium.mjs';

/** For what a page begins while it loads. */
const AFTER_LOADING_MS = 1500;

const file = process.env.SPIKE_HTML;
if (!file) throw new Error('SPIKE_HTML must name the page to load');

const browser = await chromium.launch({
  executablePath: installedChromium(),
  args: ['--disable-gpu'],
});
try {
  const page = await browser.newPage({ viewport: { width: 900, height: 700 } });
  const consoleErrors = [];
  page.on('console', message => {
    if (['warning', 'error'].includes(message.type())) consoleErrors.push(message.text());
  });
  page.on('pageerror', error => consoleErrors.push(`${error.stack}`));
  await page.goto(pathToFileURL(file).href);
  await setTimeout(AFTER_LOADING_MS);
  const result = await page.evaluate(() => globalThis.__SPIKE_RESULT);
  console.log(JSON.stringify({ result, consoleErrors }, null, 2));
  process.exitCode = result?.pass === true ? 0 : 1;
} finally {
  await browser.close();
}
