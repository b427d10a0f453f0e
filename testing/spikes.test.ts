import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ServiceBed } from './service-bed';
import { runScript, SpikeSite, webFolder } from './spike-site';
import { WebBrowser } from './web-client';

vi.setConfig({ testTimeout: 60_000 });

const bed = new ServiceBed({ site: true });
let site: SpikeSite;
let browser: WebBrowser;
beforeAll(async () => {
  site = await SpikeSite.open(bed.site);
  browser = await WebBrowser.open(site.address);
});
afterAll(async () => {
  await browser?.close();
  await site?.close();
});

/** Resolves with the page's record once it is there, and with the page's own words beside it. */
async function verdictOf(page: Page, record: string) {
  const read = () =>
    page.evaluate(name => (globalThis as unknown as Record<string, object>)[name], record);
  await expect.poll(read, { timeout: 45_000 }).toBeDefined();
  return { ...(await read()), title: await page.title(), log: await page.innerText('#log') };
}

it('loads modules of the client in a plain page', async () => {
  await runScript('spikes/build.mjs');
  const SPIKE_HTML = join(webFolder, 'dist', 'index.html');
  const output = await runScript('spikes/spike-run.mjs', [], { SPIKE_HTML });
  expect(JSON.parse(output).result).toMatchObject({ pass: true, thesisPassed: 6, thesisTotal: 6 });
});

it('finds what the replica has kept, and finds it at once', async () => {
  await runScript('spikes/build-db.mjs');
  const page = await browser.openPage('/dist-db/index.html');
  const first = { persistent: true, seeded: true, existing: 0, threadRows: 5, unread: 6667 };
  expect(await verdictOf(page, '__DB_SPIKE')).toMatchObject(first);
  const lookAgain = async () => {
    await page.reload();
    return verdictOf(page, '__DB_SPIKE');
  };
  const later = { persistent: true, seeded: false, existing: 20_000, threadRows: 5, unread: 6666 };
  // Other programs may take the machine's time in the middle of a measured query.
  await expect.poll(lookAgain).toMatchObject({ ...later, ok: true, title: 'DB SPIKE PASS' });
  await page.close();
});

it.each([
  ['dbstore', { count: 500, sum: 124_750, bg: 42 }],
  ['data', { loaded: 3, bodyShown: true }],
])('proves the layer of the page "%s"', async (name, found) => {
  const page = await browser.openPage(`/${name}.html`);
  const capitals = name.toUpperCase();
  const verdict = await verdictOf(page, `__${capitals}_SPIKE`);
  expect(verdict, verdict.log).toMatchObject({
    ok: true,
    ...found,
    title: `${capitals} SPIKE PASS`,
  });
  await page.close();
});
