import { localized } from '../../../intl';
import type { Band } from './emoji-grid';
import { getEmojiImagePath } from './emoji-names';

/** The canvas is drawn twice as large as it is shown, to be sharp on fine displays. */
const CELL = 68;
const LEFT = 18;
const LAST_COLUMN = 320;
const TITLE_DISTANCE = 48;
const IMAGE_SIZE = 44;

/** Named here for translators: as names of groups the titles are data. */
export const CATEGORY_TEXTS = [
  'People',
  'Nature',
  'Food and Drink',
  'Activity',
  'Travel and Places',
  'Objects',
  'Symbols',
  'Flags',
  'Search Results',
];

/** Paints emoji one after the other, so that those are there first that the person looks at. */
export class EmojiPainting {
  /** One for all runs: a new run takes it over, and with that ends the one before. */
  private image: HTMLImageElement | null = new Image();
  private waiting: readonly Cell[] = [];

  constructor(private readonly canvas: HTMLCanvasElement) {}

  paint(bands: readonly Band[]): void {
    const { canvas } = this;
    canvas.height = bands.at(-1)!.bottom * 2 + 10;
    const context = canvas.getContext('2d')!;
    const { fontFamily, color } = getComputedStyle(canvas);
    context.font = `24px ${fontFamily}`;
    context.fillStyle = color;
    // Above the emoji, which run from the left in every language.
    context.textAlign = 'left';
    this.waiting = [...cellsOf(bands, context)];
    this.paintNext(context);
  }

  /** Goes on with this category, and does what it leaves out for that at the end. */
  continueWith(title: string): void {
    const first = this.waiting.findIndex(cell => cell.title === title);
    if (first > 0) this.waiting = [...this.waiting.slice(first), ...this.waiting.slice(0, first)];
  }

  end(): void {
    if (this.image) this.image.onload = this.image.onerror = null;
    this.image = null;
  }

  private paintNext(context: CanvasRenderingContext2D) {
    const [cell, ...others] = this.waiting;
    const { image } = this;
    if (!cell || !image) return;
    this.waiting = others;
    image.onload = () => {
      context.drawImage(image, cell.x, cell.y - 17, IMAGE_SIZE, IMAGE_SIZE);
      this.paintNext(context);
    };
    image.onerror = () => this.paintNext(context);
    image.src = getEmojiImagePath(cell.name);
  }
}

interface Cell {
  readonly title: string;
  readonly name: string;
  readonly x: number;
  readonly y: number;
}

/** Where each emoji belongs. Writes the titles of the categories on the way. */
function* cellsOf(bands: readonly Band[], context: CanvasRenderingContext2D): Generator<Cell> {
  let x = 15;
  let y = 45;
  for (const [index, { title, names }] of bands.entries()) {
    if (index > 0) [x, y] = [LEFT, y + TITLE_DISTANCE];
    context.fillText(localized(title), x, y);
    [x, y] = [LEFT, y + TITLE_DISTANCE];
    for (const name of names) {
      yield { title, name, x, y };
      if (x > LAST_COLUMN && name !== names.at(-1)) [x, y] = [LEFT, y + CELL];
      else x += CELL;
    }
  }
}
