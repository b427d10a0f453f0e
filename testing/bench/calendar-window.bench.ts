/**
 * The calendar's window with 5,000 events, 200 of them series without an end: from a click on the arrow
 * to the next week or month, and from each move of a dragged event to the picture that shows it.
 */
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { makeClientBed } from '../client-bed';
import { fillCalendars } from '../mailbox/filled-calendar';
import { median, print } from './figures';
import { measureFrames, workOfPage } from './page-work';

/**
 * Both the number of turns and the divisor for their work, so the printed work is that of a single
 * turn.
 */
const TURNS = 12;
const MOVES = 60;
/**
 * The first part finds events in the columns of days and leaves out columns that are inert, the
 * second finds those of the month. One selector thus serves both views, for the first wait, the
 * turns and the drag.
 */
const BOXES = '.event-column-place:not([inert]) .calendar-event, .month-view-event';

const bed = await makeClientBed({ theme: 'ui-light' });
fillCalendars(bed.configDir, 5000, 200);
const client = await bed.start();
try {
  const main = await client.window('default');
  const asked = performance.now();
  await main.evaluate(() => window.quenbyHost!.send('command', 'application:show-calendar'));
  const page = await client.window('calendar');
  await page.locator(BOXES).first().waitFor();
  print('calendar: the window opens', { milliseconds: performance.now() - asked });

  for (const view of ['Week', 'Month']) {
    if (view === 'Month') await page.getByRole('button', { name: view, exact: true }).click();
    // Lets the view finish drawing, so that its work isn't counted with the first turn.
    await page.waitForTimeout(2000);
    const shown: number[] = [];
    const { work } = await workOfPage(page, async () => {
      while (shown.length < TURNS) shown.push(await timeToTurn(page));
    });
    const name = view.toLowerCase();
    print(`calendar: the next ${name} shows`, {
      milliseconds: median(shown),
      'milliseconds of work': work / TURNS,
    });
    // The turns have led twelve weeks or months ahead. The drag starts from today again.
    await page.getByRole('button', { name: 'Today', exact: true }).click();
    await page.waitForTimeout(1000);
    // This has to be in place before the drag. The function it returns is called afterwards for
    // the delays.
    const delays = await measureFrames(page, 'mousemove');
    const drag = await workOfPage(page, () => dragAround(page));
    print(`calendar: a dragged event follows in the ${name}`, {
      milliseconds: median(await delays()),
      'milliseconds of work': drag.work / MOVES,
    });
  }
} finally {
  await bed.remove();
}

/** Until the days and all of their events are drawn. */
function timeToTurn(page: Page): Promise<number> {
  // The function runs in the page, where the constants of this module don't exist, so the selector
  // is handed over as an argument.
  return page.evaluate(async boxes => {
    const start = performance.now();
    document.querySelector<HTMLElement>('button[title="Next"]')!.click();
    let [shown, last] = [start, ''];
    // Always watches for the full 1.5 seconds, since events may follow after the days. If the
    // picture changes after 40 ms and again after 120 ms, the result is 120.
    while (performance.now() < start + 1500) {
      // The callback of the frame runs before the browser draws, the timeout inside it only
      // afterwards. The time therefore includes the drawing.
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
      const days = document.querySelector('.day-label .date, .day-number')!.textContent;
      // The first day tells that the view has turned, the number of boxes that more events have
      // come.
      const state = `${days} ${document.querySelectorAll(boxes).length}`;
      if (state !== last) shown = performance.now();
      last = state;
    }
    return shown - start;
  }, BOXES);
}

/** Back to where it was: nothing is changed. */
async function dragAround(page: Page): Promise<void> {
  const box = page.locator(BOXES).and(page.locator('.draggable')).nth(20);
  await box.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await box.boundingBox())!;
  const [left, top] = [x + width / 2, y + height / 2];
  await page.mouse.move(left, top);
  await page.mouse.down();
  // Runs 59 times. With the move back to the start that makes the 60 by which the work is divided.
  for (let move = 1; move < MOVES; move += 1) {
    // The two sines have different periods, so the event keeps changing its direction but stays
    // within 90 pixels sideways and 60 up or down. The first step is about 11 pixels right and 12
    // down.
    await page.mouse.move(left + 90 * Math.sin(move / 8), top + 60 * Math.sin(move / 5));
    await page.waitForTimeout(20);
  }
  await page.mouse.move(left, top);
  await page.mouse.up();
}
