/**
 * From the start of the program to a main window that answers: what each part takes. The page's own
 * figures are the median of several loads, since the first one still compiles the client's code.
 */
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { makeClientBed } from '../client-bed';
import { median, print } from './figures';

const RUNS = 9;

const bed = await makeClientBed();
const client = await bed.start();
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
print('start: main process and Chromium', { milliseconds: Number(shell) });
print('start: the first load of the page', { milliseconds: first.page });
print('page: until the client’s code is there', {
  milliseconds: median(runs.map(({ code }) => code)),
});
print('page: the client starts, with its first packages', {
  milliseconds: median(runs.map(run => run.client)),
});
print('page: the first query', { milliseconds: median(runs.map(({ query }) => query)) });
await bed.remove();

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
