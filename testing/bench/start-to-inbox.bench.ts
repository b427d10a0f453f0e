/** From the start of the program to the inbox on the screen, for somebody who has used it before. */
import { setTimeout } from 'node:timers/promises';
import { attachToClient, spawnClient } from '../client';
import { makeClientBed } from '../client-bed';
import { fillInbox } from '../mailbox/filled-inbox';
import { median, print } from './figures';

const CONVERSATIONS = 300;
const RUNS = 9;
/** The tool that asks for the time would hold up the start if it connected any earlier. */
const PAUSE_MS = 3500;

/** Node reads such certificates before anything else. People hardly ever have any, but machines for tests do. */
const WITHOUT_OWN_CERTIFICATES = { NODE_EXTRA_CA_CERTS: '' };

const bed = await makeClientBed();
const options = {
  ...bed.options,
  env: { ...bed.options.env, ...WITHOUT_OWN_CERTIFICATES },
};
fillInbox(bed.configDir, CONVERSATIONS);
const times: number[] = [];
// The first start compiles what the others find ready.
for (let run = 0; run <= RUNS; run++) {
  const start = Date.now();
  const program = spawnClient(options);
  await setTimeout(PAUSE_MS);
  const { browser, window } = await attachToClient(bed.configDir, program);
  const page = await window('default');
  const shown = await page.evaluate(timeOfFirstRow);
  if (run > 0) times.push(Math.round(shown - start));
  await browser.close();
  await program.stop();
}
print('start: the inbox on the screen', { milliseconds: median(times) });
await bed.remove();

/** In the page: Chromium notes when it paints a text that is larger than all before. */
function timeOfFirstRow(): Promise<number> {
  return new Promise(resolve => {
    new PerformanceObserver(list => {
      const entries = list.getEntries() as LargestContentfulPaint[];
      const row = entries.find(({ element }) => element?.closest('.thread-list .list-item'));
      if (row) resolve(performance.timeOrigin + row.startTime);
    }).observe({ type: 'largest-contentful-paint', buffered: true });
  });
}
