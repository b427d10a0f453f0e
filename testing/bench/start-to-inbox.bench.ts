/** From the start of the program to the inbox on the screen, for somebody who has used it before. */
import { makeClientBed } from '../client-bed';
import { fillInbox } from '../mailbox/filled-inbox';
import { median, print } from './figures';

const CONVERSATIONS = 300;
const RUNS = 9;

const bed = await makeClientBed();
fillInbox(bed.configDir, CONVERSATIONS);
const times: number[] = [];
// The first start compiles what the others find ready.
for (let run = 0; run <= RUNS; run++) {
  const start = Date.now();
  const client = await bed.start();
  const page = await client.window('default');
  const shown = await page.waitForFunction(
    () => document.querySelector('.thread-list .list-item') && Date.now(),
  );
  if (run > 0) times.push((await shown.jsonValue())! - start);
  await client.stop();
}
print('start: the inbox on the screen', { milliseconds: median(times) });
await bed.remove();
