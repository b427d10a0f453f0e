/**
 * Assistants in a mailbox with 100,000 conversations: how long they wait for a search, beside somebody
 * who uses the search field, and whether the window stays quick while it answers ten calls at once.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Page } from 'playwright-core';
import { findFreePort } from '../free-port';
import { median, print } from './figures';
import { timeSearch } from './search-field';
import { measureInSearchableMailbox } from './searchable-mailbox';

/**
 * Connects an MCP client to the running app over HTTP and measures through that connection and the
 * app's page. Searches alternate between the search field and the search_mail tool, with a median
 * printed for each word and way. Then slowestFrame watches the page's frames while nothing is
 * called, during rounds of ten simultaneous calls, and during one search with a limit of 1000.
 */
const RUNS = 9;

const port = await findFreePort();
await measureInSearchableMailbox({ mcp: { enabled: true, port } }, async page => {
  const assistant = await connect(page);
  const call = (name: string, args: Record<string, unknown>) =>
    assistant.callTool({ name, arguments: args });

  for (const word of ['invoice', 'meeting'] as const) {
    const [inField, byTool]: [number[], number[]] = [[], []];
    for (let run = 0; run < RUNS; run++) {
      // Both ways take turns within a run, so a slow spell of the machine falls on both lists
      // rather than on one.
      inField.push(await timeSearch(page, word));
      const begin = performance.now();
      await call('search_mail', { query: word });
      byTool.push(performance.now() - begin);
    }
    print(`assistants: "${word}" in the search field`, { milliseconds: median(inField) });
    print(`assistants: "${word}" by search_mail`, { milliseconds: median(byTool) });
  }

  const idle = await slowestFrame(page, () => page.waitForTimeout(2000));
  print('assistants: slowest frame without calls', { milliseconds: idle });
  const times: number[] = [];
  const frames: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const begin = performance.now();
    // A function rather than a running promise, so that no call goes out before slowestFrame has
    // started its watch.
    const calls = () =>
      Promise.all([
        ...['invoice', 'meeting', 'is:unread', 'from:p7', 'subject:7'].map(query =>
          call('search_mail', { query }),
        ),
        ...[0, 1000, 50_000].map(offset =>
          call('list_threads', { accountId: 'a', folderId: 'inbox', offset, limit: 100 }),
        ),
        call('list_tracked_messages', {}),
        call('list_scheduled_sends', {}),
      ]);
    frames.push(await slowestFrame(page, calls));
    // Includes starting and ending the frame watch, so it is slightly more than the ten calls
    // alone.
    times.push(performance.now() - begin);
  }
  print('assistants: ten calls at once', { milliseconds: median(times) });
  print('assistants: slowest frame meanwhile', { milliseconds: median(frames) });
  const many = { query: 'invoice', limit: 1000 };
  print('assistants: slowest frame while 1000 results come', {
    milliseconds: await slowestFrame(page, () => call('search_mail', many)),
  });
  await assistant.close();
});

async function connect(page: Page): Promise<Client> {
  // The running app hands out the token through the page, and the transport sends it as a header
  // with its requests.
  const { token } = await page.evaluate(() => window.quenbyHost!.invoke('mcp:token') as any);
  const requestInit = { headers: { Authorization: `Bearer ${token}` } };
  const assistant = new Client({ name: 'bench', version: '1' });
  const url = new URL(`http://127.0.0.1:${port}/mcp`);
  await assistant.connect(new StreamableHTTPClientTransport(url, { requestInit }));
  return assistant;
}

/** The longest time between two pictures of the window while something is done. */
async function slowestFrame(page: Page, work: () => Promise<unknown>): Promise<number> {
  // Not awaited here, because it settles only once the flag is set, which happens after the work.
  const watched = page.evaluate(async () => {
    const watch = { isOver: false };
    // A new object for each watch, so a flag left true by an earlier one does not end this one.
    Object.assign(window, { watch });
    let last = await new Promise<number>(requestAnimationFrame);
    let slowest = 0;
    while (!watch.isOver) {
      const now = await new Promise<number>(requestAnimationFrame);
      // With frames at 0, 16, 90 and 106 ms, the result is 74.
      slowest = Math.max(slowest, now - last);
      last = now;
    }
    return slowest;
  });
  await work();
  await page.evaluate(() => void ((window as any).watch.isOver = true));
  return watched;
}
