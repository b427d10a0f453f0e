import { zoomOfPage } from '../../platform/page-zoom';

interface Size {
  readonly width: number;
  readonly height: number;
}

type Resized = (width: number, height: number) => void;

const SETTLES_IN_MS = 500;

/**
 * Lets the picture of a tile follow the pointer until it is released. Only works in a composer, whose
 * height changes with it.
 */
export function resizeImage(tile: HTMLElement, press: MouseEvent, resized?: Resized): void {
  press.preventDefault();
  const image = tile.querySelector<HTMLImageElement>('.file-preview img');
  const composer = tile.closest<HTMLElement>('.compose-body');
  if (image && composer) new ImageResize({ tile, image, composer, resized }).start(press);
}

interface ResizeParts {
  readonly tile: HTMLElement;
  readonly image: HTMLImageElement;
  readonly composer: HTMLElement;
  readonly resized?: Resized;
}

class ImageResize {
  private readonly listening = new AbortController();
  private readonly wasDraggable: boolean;
  /** Width by height. */
  private readonly ratio: number;
  private pointer = { x: 0, y: 0 };
  private isFree = false;
  /** The composer grows and shrinks with the picture, a moment later. */
  private composerHeight = 0;

  constructor(private readonly parts: ResizeParts) {
    this.wasDraggable = parts.image.draggable;
    this.ratio = parts.image.width / parts.image.height;
  }

  start(press: MouseEvent) {
    const { tile, image, composer } = this.parts;
    this.pointer = { x: press.clientX, y: press.clientY };
    this.isFree = press.shiftKey;
    this.composerHeight = composer.clientHeight;
    tile.dataset.resizing = '1';
    image.draggable = false;

    const { signal } = this.listening;
    composer.addEventListener('mousemove', event => this.follow(event), { signal });
    composer.addEventListener('mouseup', event => this.end(event), { signal });
    for (const type of ['keydown', 'keyup'] as const) {
      composer.addEventListener(type, event => this.setFree(event.shiftKey), { signal });
    }
    const area = composer.parentElement?.parentElement?.parentElement;
    area?.addEventListener('mouseleave', event => this.end(event), { signal });
    composer.style.flexBasis = `${contentHeight(composer)}px`;
  }

  private follow({ clientX: x, clientY: y }: MouseEvent) {
    this.pointer = { x, y };
    this.step();
  }

  private setFree(isFree: boolean) {
    if (isFree === this.isFree) return;
    this.isFree = isFree;
    this.step({ hasChangedManner: true });
  }

  private step({ hasChangedManner = false } = {}) {
    const { image, composer } = this.parts;
    const { left, top } = image.getBoundingClientRect();
    const zoom = zoomOfPage();
    const wanted = {
      width: (this.pointer.x - left) / zoom,
      height: (this.pointer.y - top) / zoom,
    };
    const { width, height } = this.isFree
      ? wanted
      : inProportion(wanted, this.ratio, {
          width: hasChangedManner ? wanted.height * this.ratio : image.width,
          height: image.height,
        });
    image.width = Math.max(1, width);
    image.height = Math.max(1, height);
    const needed = contentHeight(composer);
    if (parseFloat(composer.style.flexBasis) < needed) composer.style.flexBasis = `${needed}px`;
    this.composerHeight = composer.clientHeight;
  }

  private end(event: MouseEvent) {
    const { tile, image, composer, resized } = this.parts;
    event.preventDefault();
    if (composer.clientHeight !== this.composerHeight) {
      this.composerHeight = composer.clientHeight;
      return;
    }
    this.listening.abort();
    delete tile.dataset.resizing;
    image.draggable = this.wasDraggable;
    const settling = composer.animate([{}, { flexBasis: `${contentHeight(composer)}px` }], {
      duration: SETTLES_IN_MS,
    });
    settling.onfinish = () => (composer.style.flexBasis = '');
    resized?.(image.width, image.height);
  }
}

/** Either the height follows the width or the other way round, whichever has changed more. */
export function inProportion(wanted: Size, ratio: number, present: Size): Size {
  const widthLeads =
    (wanted.width - present.width) / ratio > (wanted.height - present.height) * ratio;
  return widthLeads
    ? { width: wanted.width, height: wanted.width / ratio }
    : { width: wanted.height * ratio, height: wanted.height };
}

const contentHeight = (composer: HTMLElement) =>
  (composer.firstElementChild?.getBoundingClientRect().height ?? 0) / zoomOfPage();
