/*
 * Opens a file from the disk in an auxiliary window with scripts switched off, and keeps that
 * window on the file. `show` starts the window on an empty page served under PAGE_ORIGIN, disables
 * scripts, sets up `keepOnPage`, and only then navigates to the file. From then on requests paused
 * outside `quenby:` are aborted, and their address goes to `openExternal` only if a link with that
 * address was clicked just before.
 */
import { once } from 'node:events';
import { pathToFileURL } from 'node:url';
import type { ChromiumPage } from './chromium-page';
import type { HostShell, HostWindow } from './contract';
import type { DesktopWindow } from './desktop-window';
import { PAGE_ORIGIN } from './page-origin';
import type { PageLink } from './page-link';
import type { AuxiliaryWindowOptions } from './windows';

export interface FileViewerOptions {
  readonly link: Pick<PageLink, 'serve'>;
  readonly shell: Pick<HostShell, 'openExternal'>;
  createAuxiliaryWindow(options: AuxiliaryWindowOptions): HostWindow;
  log(message: string, error?: unknown): void;
}

const EMPTY_PAGE = '/file-viewer/';

/** What strangers have written may lead outside, but only by a click. */
const ALLOWED_LINKS = ['http:', 'https:', 'mailto:'];
const CLICK_COUNTS_FOR_MS = 1000;

/** Shows files in windows of their own, in which no script runs. */
export class FileViewer {
  constructor(private readonly options: FileViewerOptions) {
    const page = { contentType: 'text/html', body: '<!doctype html><title>Quenby</title>' };
    options.link.serve(EMPTY_PAGE, () => page, 'public');
  }

  async show(path: string, title: string): Promise<void> {
    // No page may open a file, so the window begins with one of ours and is sent there.
    const address = PAGE_ORIGIN + EMPTY_PAGE;
    const size = { width: 800, height: 600 };
    const window = this.options.createAuxiliaryWindow({
      address,
      title,
      ...size,
      loadSettings: {},
    }) as DesktopWindow;
    await once(window, 'page-loaded');
    const page = window.chromiumPage!;
    await page.send('Emulation.setScriptExecutionDisabled', { value: true });
    this.keepOnPage(page);
    // Listening starts before the navigation is sent: the page could finish loading before the
    // answer arrives, and a listener added afterwards would wait forever.
    const loaded = once(window, 'page-loaded');
    const { errorText } = await page.send<{ errorText?: string }>('Page.navigate', {
      url: pathToFileURL(path).href,
    });
    // A failed navigation is logged and `show` still resolves, so callers see no error. The window
    // has not been shown yet at this point.
    if (errorText) {
      this.options.log('File viewer window failed to load:', errorText);
      window.destroy();
      return;
    }
    await loaded;
    window.show();
    window.focus();
  }

  /** The window would load whatever a link in the file leads to. */
  private keepOnPage(page: ChromiumPage) {
    let clicked = { url: '', at: 0 };
    page.on('event', (method, params) => {
      if (method === 'Page.frameRequestedNavigation' && params.reason === 'anchorClick') {
        clicked = { url: params.url, at: Date.now() };
      }
      if (method !== 'Fetch.requestPaused' || params.request.url.startsWith('quenby:')) return;
      const { requestId, request } = params;
      // The request is aborted before anything else is decided, so the window stays on the file
      // even when the link is not passed on.
      page.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      // The address has to match the last click, and soon: clicked at 5000, a request at 5999
      // counts, one at 6000 no longer does.
      const isWanted = clicked.url === request.url && Date.now() - clicked.at < CLICK_COUNTS_FOR_MS;
      if (!isWanted || !ALLOWED_LINKS.includes(new URL(request.url).protocol)) return;
      this.options.shell.openExternal(request.url).catch(error => {
        this.options.log(`A link in a file could not be opened: ${request.url}`, error);
      });
    });
    page.tell('Fetch.enable', {
      patterns: [{ urlPattern: 'quenby://*' }, { urlPattern: 'http*', resourceType: 'Document' }],
    });
  }
}
