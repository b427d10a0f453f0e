import type { PDFDocumentProxy } from 'pdfjs-dist';
import { localized } from '../intl';

type Renderer = typeof import('pdfjs-dist');

const MOST_PAGES = 50;
/** Pages are shown larger than on paper, within what the viewer leaves them. */
const ENLARGED = 1.35;
const MARGINS = 32;
const NARROWEST_VIEWER = 240;
const NARROWEST_PAGE = 320;
const FINEST_DENSITY = 2;

/** Draws the pages of a PDF file as pictures, so that its links, forms and scripts do nothing. */
export class PdfPages {
  private constructor(
    private readonly document: PDFDocumentProxy,
    private readonly signal: AbortSignal,
  ) {}

  /** @param signal ends the drawing, and gives the memory back */
  static async open(bytes: ArrayBuffer, signal: AbortSignal): Promise<PdfPages> {
    const place = (name: string) => new URL(`pdf-renderer/${name}`, document.baseURI).href;
    const renderer: Renderer = await import(place('pdf.js'));
    renderer.GlobalWorkerOptions.workerSrc = place('pdf.worker.js');
    signal.throwIfAborted();
    const opening = renderer.getDocument({
      data: bytes,
      cMapUrl: place('cmaps/'),
      cMapPacked: true,
      standardFontDataUrl: place('standard_fonts/'),
      wasmUrl: place('wasm/'),
      iccUrl: place('iccs/'),
      isEvalSupported: false,
      enableXfa: false,
    });
    signal.addEventListener('abort', () => void opening.destroy());
    return new PdfPages(await opening.promise, signal);
  }

  get all(): number {
    return this.document.numPages;
  }

  get shown(): number {
    return Math.min(this.all, MOST_PAGES);
  }

  /** One after the other, each to be seen as soon as it is there. */
  async drawInto(area: HTMLElement): Promise<void> {
    const width = Math.max(area.clientWidth - MARGINS, NARROWEST_VIEWER);
    for (let number = 1; number <= this.shown; number++) {
      this.signal.throwIfAborted();
      await this.drawPage(number, area, width);
    }
  }

  private async drawPage(number: number, area: HTMLElement, available: number): Promise<void> {
    const page = await this.document.getPage(number);
    this.signal.throwIfAborted();
    // Not every browser tells it.
    const zoom = area.currentCSSZoom || 1;
    const density = Math.min((devicePixelRatio || 1) * zoom, FINEST_DENSITY);
    const { width: natural } = page.getViewport({ scale: 1 });
    const width = Math.min(Math.max(natural * ENLARGED, NARROWEST_PAGE), available);
    const viewport = page.getViewport({ scale: (width / natural) * density });
    const canvas = document.createElement('canvas');
    canvas.width = Math.floor(viewport.width);
    canvas.height = Math.floor(viewport.height);
    canvas.style.width = `${Math.floor(viewport.width / density)}px`;
    canvas.setAttribute('role', 'img');
    canvas.setAttribute('aria-label', localized('Page %@', number));
    area.append(canvas);
    await page.render({ canvas, viewport }).promise;
    page.cleanup();
  }
}
