import type { ChromiumPage } from '../host/chromium-page';
import type { HostWindow } from '../host/contract';
import type { DesktopWindow } from '../host/desktop-window';

/** The page in a window of the desktop host, once its own scripts have run. */
export async function loadedPageOf(window: HostWindow): Promise<ChromiumPage> {
  for (;;) {
    const page = (window as DesktopWindow).chromiumPage;
    // A new window shows an empty page for a moment. A question that comes just as that goes is not answered.
    const isLoaded = `'quenbyHost' in window && document.readyState === 'complete'`;
    if (await page?.evaluate(isLoaded).catch(() => false)) return page!;
    if (window.isDestroyed) throw new Error('The window could not be opened');
    await new Promise(resolve => setTimeout(resolve, 20));
  }
}
