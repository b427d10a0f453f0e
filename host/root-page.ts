import { once } from 'node:events';
import type { OpenedPage } from './chromium';
import type { ChromiumPage } from './chromium-page';

/** Before that it would take Chromium's time from the first window. */
const DELAY_MS = 3000;

/**
 * Opens all windows but the first: those that a page opens have no address bar. Nobody ever sees it. It
 * comes a while after the first window, which opens it, or when it is needed.
 */
export class RootPage {
  private opened: Promise<ChromiumPage> | null = null;
  private firstIs: 'loading' | 'loaded' | 'crashed' = 'loading';

  /** @param open gives null when the opener dies meanwhile */
  constructor(
    private readonly first: ChromiumPage,
    private readonly open: (opener: ChromiumPage) => Promise<OpenedPage | null>,
  ) {
    first.on('loaded', () => (this.firstIs = 'loaded'));
    first.on('crash', () => (this.firstIs = 'crashed'));
    setTimeout(() => this.get().catch(() => {}), DELAY_MS).unref();
  }

  /** Resolves when it can open a window. */
  get(): Promise<ChromiumPage> {
    this.opened ??= this.openFromFirst().catch(error => {
      this.opened = null;
      throw error;
    });
    return this.opened;
  }

  private async openFromFirst(): Promise<ChromiumPage> {
    let opened: OpenedPage | null = null;
    while (!opened) {
      if (this.firstIs === 'crashed') this.first.reload();
      if (this.firstIs !== 'loaded') await once(this.first, 'loaded');
      opened = await this.open(this.first);
    }
    const { page } = opened;
    page.resume();
    await page.untilLoaded();
    // Its process may die like that of any other page, and is then started again.
    page.on('crash', () => {
      this.opened = once(page, 'loaded').then(() => page);
      page.reload();
    });
    return page;
  }
}
