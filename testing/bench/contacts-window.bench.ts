/**
 * The address book with 10,000 contacts, a tenth of them with photos: when its window lists them, how
 * smoothly the list scrolls, and how soon a letter in the search shows its contacts.
 */
import type {} from '../../app/src/global/app-env';
import { makeClientBed } from '../client-bed';
import { fillAddressBook } from '../mailbox/filled-address-book';
import { median, print } from './figures';
import { measureFrames, workOfPage } from './page-work';

const PIXELS_PER_FRAME = 300;
/**
 * 600 frames of 300 pixels ask for 180,000 pixels in all. The browser stops at the end of the list
 * should that come sooner.
 */
const FRAMES = 600;
const SOUGHT = 'miller';

const bed = await makeClientBed({ theme: 'ui-light' });
fillAddressBook(bed.configDir, 10_000);
const client = await bed.start();
try {
  const main = await client.window('default');
  // Taken before the command is sent, so the figure includes the opening of the window as well as
  // the reading and drawing of the list.
  const asked = performance.now();
  await main.evaluate(() => window.quenbyHost!.send('command', 'application:show-contacts'));
  const page = await client.window('contacts');
  await page.locator('.contact-list .list-item').first().waitFor();
  print('contacts: the window lists them', { milliseconds: performance.now() - asked });

  const scrolled = await workOfPage(page, () =>
    page.evaluate(
      async ([step, count]) => {
        const viewport = document.querySelector('.contact-list .scroll-region-content')!;
        const frames: number[] = [];
        // The promise resolves with the browser's own time of the frame. This first one is only
        // the base for the difference that follows.
        let last = await new Promise<number>(requestAnimationFrame);
        for (let frame = 0; frame < count; frame += 1) {
          viewport.scrollTop += step;
          const now = await new Promise<number>(requestAnimationFrame);
          // The distance between two frames, not the work within one. On a screen with 60 frames a
          // second it is about 16.7 ms, and about 33.3 when one was missed.
          frames.push(now - last);
          last = now;
        }
        // Back to the top, so that the search starts from the same place as a newly opened list.
        viewport.scrollTop = 0;
        return frames;
      },
      [PIXELS_PER_FRAME, FRAMES] as const,
    ),
  );
  print('contacts: frame while scrolling', {
    milliseconds: median(scrolled.result),
    'milliseconds of work': scrolled.work / FRAMES,
  });

  await page.locator('.contact-search input').focus();
  // Starts listening before the first key. The delays are collected once all keys are pressed.
  const delays = await measureFrames(page, 'keydown');
  // Six letters narrow the list and six times Backspace widens it again: twelve keys, after which
  // the field is empty. The median covers both directions.
  const keys = [...SOUGHT, ...[...SOUGHT].map(() => 'Backspace')];
  const typed = await workOfPage(page, async () => {
    for (const key of keys) {
      await page.keyboard.press(key);
      // Gives each key time to be drawn before the next, or their delays would run together.
      await page.waitForTimeout(200);
    }
  });
  print('contacts: a letter of the search shows its contacts', {
    milliseconds: median(await delays()),
    'milliseconds of work': typed.work / keys.length,
  });
} finally {
  await bed.remove();
}
