/**
 * The list of a mailbox with 100,000 conversations, in a real window: whether it scrolls smoothly to
 * the last one, how many rows the page holds meanwhile, and whether its memory grows.
 */
import type { CDPSession, Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { makeClientBed } from '../client-bed';
import { fillInbox } from '../mailbox/filled-inbox';
import { median, print } from './figures';

const CONVERSATIONS = 100_000;
/** About as fast as somebody can push a list. */
const PIXELS_PER_FRAME = 300;
const FRAMES = 600;

const bed = await makeClientBed({ theme: 'ui-light', workspace: { mode: 'split' } });
fillInbox(bed.configDir, CONVERSATIONS);

const client = await bed.start();
try {
  const page = await client.window('default');
  await page.locator('.thread-list .list-item').first().waitFor();
  const memory = await page.context().newCDPSession(page);

  await scrollOn(page, 1); // everything has been compiled and cached after this
  await scrollOn(page, -1);
  const before = await heapSize(memory);
  const down = await scrollOn(page, 1);
  const up = await scrollOn(page, -1);
  print('thread list: frame while scrolling down', { milliseconds: median(down.frames) });
  print('thread list: slowest frame in a hundred', { milliseconds: slowest(down.frames) });
  print('thread list: frame while scrolling up', { milliseconds: median(up.frames) });
  print('thread list: rows held beyond those in view', { rows: Math.max(down.spare, up.spare) });
  print('thread list: share of frames with a gap', { percent: (down.gaps / FRAMES) * 100 });
  for (let round = 0; round < 3; round++) {
    await scrollOn(page, 1);
    await scrollOn(page, -1);
  }
  print('thread list: memory gained by scrolling', {
    megabytes: ((await heapSize(memory)) - before) / 1e6,
  });
  const start = performance.now();
  await goToLast(page);
  print('thread list: from the first conversation to the last', {
    milliseconds: performance.now() - start,
  });
} finally {
  await bed.remove();
}

/** Moves the list in each frame, and watches what it shows. */
function scrollOn(page: Page, direction: 1 | -1) {
  const step = direction * PIXELS_PER_FRAME;
  return page.evaluate(
    async ([step, count]) => {
      const viewport = document.querySelector('.thread-list .scroll-region-content')!;
      const frames: number[] = [];
      let spare = 0;
      let gaps = 0;
      let last = await new Promise<number>(requestAnimationFrame);
      for (let frame = 0; frame < count; frame++) {
        viewport.scrollTop += step;
        const now = await new Promise<number>(requestAnimationFrame);
        frames.push(now - last);
        last = now;
        const { top, bottom } = viewport.getBoundingClientRect();
        const rows = [...viewport.querySelectorAll('.list-item')].map(row =>
          row.getBoundingClientRect(),
        );
        const inView = rows.filter(row => row.bottom > top && row.top < bottom);
        spare = Math.max(spare, rows.length - inView.length);
        const covered = inView.reduce((sum, row) => sum + row.height, 0);
        if (covered < bottom - top) gaps += 1;
      }
      return { frames, spare, gaps };
    },
    [step, FRAMES] as const,
  );
}

/** As with the End key: the list learns how long it is while it is read. */
async function goToLast(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const viewport = document.querySelector('.thread-list .scroll-region-content')!;
    while (!viewport.querySelector('[data-item-id="thread0"]')) {
      viewport.scrollTop = viewport.scrollHeight;
      await new Promise(requestAnimationFrame);
    }
  });
}

async function heapSize(session: CDPSession): Promise<number> {
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize;
}

function slowest(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length * 0.99)]!;
}
