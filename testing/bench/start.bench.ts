/**
 * From the start of the program to a main window that answers: what each part takes. The page's own
 * figures are the median of several loads, since the first one still compiles the client's code.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { CONFIG_WITH_ACCOUNT, buildClient, startClient } from '../client';
import { startDisplay } from '../display';

const RUNS = 9;

const [program, display, configDir] = await Promise.all([
  buildClient(),
  startDisplay(),
  mkdtemp(join(tmpdir(), 'quenby-bench-')),
]);
await writeFile(join(configDir, 'config.json'), CONFIG_WITH_ACCOUNT);
const client = await startClient({
  program: program.path,
  configDir,
  env: { DISPLAY: display.name },
});
const page = await client.window('default');
const first = await figuresOf(page);
const runs: (typeof first)[] = [];
for (let run = 0; run < RUNS; run++) {
  await page.evaluate(() => {
    delete (globalThis as Partial<typeof globalThis>).AppEnv;
    window.quenbyHost!.send('call-webcontents-method', 'reload');
  });
  runs.push(await figuresOf(page));
}
const [, shell] = /App load time: (\d+)ms/.exec(client.output)!;
print('start: main process and Chromium', Number(shell));
print('start: the first load of the page', first.page);
print('page: until the client’s code is there', median(runs.map(({ code }) => code)));
print('page: the client starts, with its first packages', median(runs.map(run => run.client)));
print('page: the first query', median(runs.map(({ query }) => query)));
await client.stop();
await Promise.all([program.remove(), display.stop()]);
await rm(configDir, { recursive: true, force: true, maxRetries: 5 });

/** In milliseconds. */
async function figuresOf(main: Page) {
  await main.waitForFunction(() => globalThis.AppEnv?.loadTime, null, { polling: 20 });
  return main.evaluate(async () => {
    const bundle = performance
      .getEntriesByType('resource')
      .find(({ name }) => name.endsWith('client.js')) as PerformanceResourceTiming;
    const asked = performance.now();
    await window.quenbyHost!.invoke('database:query', 'SELECT id FROM Thread LIMIT 50');
    return {
      page: AppEnv.loadTime!,
      code: bundle.responseEnd,
      client: AppEnv.loadTime! - bundle.responseEnd,
      query: performance.now() - asked,
    };
  });
}

function median(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]!;
}

function print(name: string, milliseconds: number) {
  console.log(JSON.stringify({ name, milliseconds: Math.round(milliseconds) }));
}
