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

/** Paints emoji one after the other, so that the upper ones are there first. */
export class EmojiPainting {
  /** One for all runs: a new run takes it over, and with that ends the one before. */
  private image: HTMLImageElement | null = new Image();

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
    this.paintNext(cellsOf(bands, context), context);
  }

  end(): void {
    if (this.image) this.image.onload = this.image.onerror = null;
    this.image = null;
  }

  private paintNext(cells: Iterator<Cell>, context: CanvasRenderingContext2D) {
    const { value: cell, done } = cells.next();
    const { image } = this;
    if (done || !image) return;
    image.onload = () => {
      context.drawImage(image, cell.x, cell.y - 17, IMAGE_SIZE, IMAGE_SIZE);
      this.paintNext(cells, context);
    };
    image.onerror = () => this.paintNext(cells, context);
    image.src = getEmojiImagePath(cell.name);
  }
}

interface Cell {
  readonly name: string;
  readonly x: number;
  readonly y: number;
}

/** Writes each category's title when it is the category's turn. */
function* cellsOf(bands: readonly Band[], context: CanvasRenderingContext2D): Generator<Cell> {
  let x = 15;
  let y = 45;
  for (const [index, { title, names }] of bands.entries()) {
    if (index > 0) [x, y] = [LEFT, y + TITLE_DISTANCE];
    context.fillText(localized(title), x, y);
    [x, y] = [LEFT, y + TITLE_DISTANCE];
    for (const name of names) {
      yield { name, x, y };
      if (x > LAST_COLUMN && name !== names.at(-1)) [x, y] = [LEFT, y + CELL];
      else x += CELL;
    }
  }
}
