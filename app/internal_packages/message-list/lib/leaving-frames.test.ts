import { expect, it } from 'vitest';
import { openPageModule } from '../../../../testing/page-module';
import type * as LeavingFrames from './leaving-frames';

/** What the page's script offers there. */
declare const tested: typeof LeavingFrames;

it.each([
  ['an idle window', false],
  ['a window that never rests', true],
])(
  'lets a conversation go at once in %s, and its frames afterwards',
  async (_where, isBusy) => {
    const { page, close } = await openPageModule(
      'app/internal_packages/message-list/lib/leaving-frames.ts',
      { html: `<!doctype html><main>${'<iframe></iframe>'.repeat(5)}</main>` },
    );
    if (isBusy) {
      await page.evaluate(() => {
        const deadline = { didTimeout: true, timeRemaining: () => 0 };
        window.requestIdleCallback = (work, { timeout } = {}) =>
          timeout ? window.setTimeout(work, timeout, deadline) : 0;
      });
    }
    const left = await page.evaluate(() => {
      const frames = [...document.querySelectorAll('iframe')];
      frames[1]!.focus();
      for (const frame of frames) tested.removeFrameLater(frame);
      document.querySelector('main')!.remove();
      return frames.map(frame => frame.contentDocument !== null && !frame.checkVisibility());
    });
    // Keys must not go to a frame that nobody sees.
    expect(left).toEqual([true, false, true, true, true]);
    await page.locator('iframe').first().waitFor({ state: 'detached' });
    await close();
  },
  60_000,
);
