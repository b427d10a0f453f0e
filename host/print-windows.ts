/*
 * Opens a window on a local page and offers its PDF to a callback when the page's script calls
 * `printToPDF`. Each window has a number that stands in its address, and the handler registered in
 * the constructor finds the page's folder by it. Calls from the page come back as protocol events,
 * which start `save`.
 */
import { basename, dirname } from 'node:path';
import type { ChromiumPage } from './chromium-page';
import type { FileHandler, HostWindow, SavePDF } from './contract';
import type { DesktopWindow } from './desktop-window';
import { folderFiles } from './folder-files';
import { PAGE_ORIGIN } from './page-origin';
import type { PageLink } from './page-link';
import type { AuxiliaryWindowOptions } from './windows';

interface PrintWindowsOptions {
  readonly link: Pick<PageLink, 'serve'>;
  createAuxiliaryWindow(options: AuxiliaryWindowOptions): HostWindow;
  log(message: string, error?: unknown): void;
}

const PREFIX = '/print/';
const BINDING = 'printToPDF';

/** In inches. */
const LETTER = { paperWidth: 8.5, paperHeight: 11 };

/** Windows whose page is meant for paper. They come from our own origin, for its fonts and pictures. */
export class PrintWindows {
  private readonly folders = new Map<string, FileHandler>();
  private lastNumber = 0;

  constructor(private readonly options: PrintWindowsOptions) {
    options.link.serve(
      PREFIX,
      path => {
        // From `3/img/a.png`, folder 3 is asked for `img/a.png`. A number without a folder gives
        // null.
        const [number, ...file] = path.split('/');
        return this.folders.get(number!)?.(file.join('/')) ?? null;
      },
      'pages',
    );
  }

  open(pagePath: string, title: string, save: SavePDF): void {
    const number = String(++this.lastNumber);
    // The whole folder of the page, so that it can load what lies beside it.
    this.folders.set(number, folderFiles([dirname(pagePath)]));
    const window = this.options.createAuxiliaryWindow({
      address: `${PAGE_ORIGIN}${PREFIX}${number}/${basename(pagePath)}`,
      title,
      width: 800,
      height: 600,
      loadSettings: {},
    }) as DesktopWindow;
    // From then on the number leads nowhere; it is not given out again.
    window.once('closed', () => this.folders.delete(number));
    window.once('page-loaded', () => {
      const page = window.chromiumPage!;
      // Listens before the binding is added, so that the script's first call is not missed. Other
      // protocol events arrive here too and are passed over.
      page.on('event', (method, { name }) => {
        if (method !== 'Runtime.bindingCalled' || name !== BINDING) return;
        // Gets a function instead of the bytes: rendering begins only when `save` calls it.
        save(window, () => pdfOf(page)).catch(error => {
          this.options.log('A page could not be handed on as PDF', error);
        });
      });
      page.tell('Runtime.addBinding', { name: BINDING });
      window.show();
      window.focus();
    });
  }
}

async function pdfOf(page: ChromiumPage): Promise<Uint8Array> {
  const { data } = await page.send<{ data: string }>('Page.printToPDF', {
    ...LETTER,
    printBackground: true,
  });
  return Buffer.from(data, 'base64');
}
