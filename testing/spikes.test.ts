import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { letter } from './engine-bed';
import { ServiceBed } from './service-bed';
import { RELAYED_ACCOUNT, runScript, SpikeSite, webFolder } from './spike-site';
import { WebBrowser } from './web-client';

vi.setConfig({ testTimeout: 90_000 });

const SUBJECTS = ['Welcome to Quenby', 'Your invoice for August', 'Re: project kickoff notes'];

const bed = new ServiceBed({ site: true });
let site: SpikeSite;
let browser: WebBrowser;
beforeAll(async () => {
  for (const subject of SUBJECTS) bed.mail.deliver(bed.ann.email, letter(subject));
  [site, browser] = await Promise.all([SpikeSite.open(bed, bed.ann), WebBrowser.open(bed.site)]);
  // The service reads the mailbox meanwhile.
  await vi.waitFor(async () => {
    const answer = await fetch(`${site.address}/mail/${RELAYED_ACCOUNT}/snapshot`);
    const mail = await answer.text();
    for (const subject of SUBJECTS) expect(mail).toContain(subject);
  }, 30_000);
});
afterAll(async () => {
  await browser?.close();
  await site?.close();
});

/** Without what the page before has left in the replica, which they all share. */
async function openPage(path: string): Promise<Page> {
  const page = await browser.context.newPage();
  onTestFinished(() => page.close());
  await page.goto(`${site.address}/build.json`);
  const empty = () =>
    page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory();
      for await (const name of folder.keys()) await folder.removeEntry(name, { recursive: true });
      return true;
    });
  // The worker of a closed page holds its files for a while.
  await expect.poll(() => empty().catch(() => false)).toBe(true);
  await page.goto(site.address + path);
  return page;
}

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
  const page = await openPage('/dist-db/index.html');
  const first = { persistent: true, seeded: true, existing: 0, threadRows: 5, unread: 6667 };
  expect(await verdictOf(page, '__DB_SPIKE')).toMatchObject(first);
  const lookAgain = async () => {
    await page.reload();
    return verdictOf(page, '__DB_SPIKE');
  };
  const later = { persistent: true, seeded: false, existing: 20_000, threadRows: 5, unread: 6666 };
  // Other programs may take the machine's time in the middle of a measured query.
  await expect
    .poll(lookAgain, { timeout: 40_000 })
    .toMatchObject({ ...later, ok: true, title: 'DB SPIKE PASS' });
});

it.each([
  ['dbstore', { count: 500, sum: 124_750, bg: 42 }],
  ['appenv', { runCount: 1 }],
  ['appenv', { runCount: 2 }], // the settings outlast the page
  ['boot', {}],
  ['pkg', {}],
  ['data', { loaded: 3, bodyShown: true }],
  ['live', { loaded: 3, msgs: 3 }],
  ['realmail', { loaded: 3, msgs: 3 }],
  ['stream', { backfill: 3, afterPush: 4 }],
  ['delta', { applied: 1 }],
])('proves the layer of the page "%s"', async (name, found) => {
  const page = await openPage(`/${name}.html`);
  const capitals = name.toUpperCase();
  const verdict = await verdictOf(page, `__${capitals}_SPIKE`);
  expect(verdict, verdict.log).toMatchObject({
    ok: true,
    ...found,
    title: `${capitals} SPIKE PASS`,
  });
});

it('goes on with a mailbox whose transfer was cut, and finds new mail in it', async () => {
  site.cutsSnapshots = true;
  const page = await openPage(`/bootstrap.html?aid=${RELAYED_ACCOUNT}&api=${site.address}`);
  const cut = await verdictOf(page, '__result');
  const unfinished = { complete: false, cursor: null, unfinishedAfter: true };
  expect(cut, cut.log).toMatchObject({ ...unfinished, unfinishedBefore: false });

  site.cutsSnapshots = false;
  site.snapshotQueries.length = 0;
  await page.reload();
  const whole = await verdictOf(page, '__result');
  expect(site.snapshotQueries).toEqual([expect.stringMatching(/^\?after=./)]);
  expect(whole, whole.log).toMatchObject({
    ...{ complete: true, unfinishedBefore: true, unfinishedAfter: false },
    ...{ liveOk: true, bodyLanded: true, bodyReadBack: true },
    // One of each is the page's own.
    ...{ threads: 4, messages: 4, threadSearch: 4, bodies: 1 },
  });
});
