/*
 * Draws the entries of a folder as a listbox and turns clicks, keys and typed letters into a
 * selection. Selection, cursor and anchor are indexes into the entries last given to show, and row
 * n stands for entry n. Most moves go through moveTo, while Ctrl-click and Ctrl+A change the set
 * themselves; these paths end in mark, which updates the rows and tells the owner. Sorting is left
 * to the owner: a click on a header only reports the column.
 */
import { element } from '../../../app/src/platform/dom-element';
import { letterOfKey } from '../../../app/src/platform/letter-of-key';
import { systemLanguage } from '../../../app/src/platform/system-language';
import type { FolderEntry } from '../dialog-channels';
import type { Column, EntryOrder } from './entry-order';
import { fileIcon } from './file-icons';

interface FileListOptions {
  readonly texts: Readonly<Record<string, string>>;
  readonly takesSeveral: boolean;
  selectionChanged(): void;
  /** A double click, or Enter. */
  activated(): void;
  reordered(column: Column): void;
}

const COLUMNS: readonly (readonly [Column, string])[] = [
  ['name', 'Name'],
  ['size', 'Size'],
  ['modifiedAt', 'Modified'],
];
/** A pause after which typed letters begin a new name. */
const TYPING_MS = 900;

const dates = new Intl.DateTimeFormat(systemLanguage, { dateStyle: 'medium', timeStyle: 'short' });
const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte', 'terabyte'];

/** The entries of one folder, with what is selected of them. */
export class FileList {
  readonly element: HTMLElement;
  private readonly rows: HTMLElement;
  private readonly header = element('div', { class: 'row header' });
  private entries: readonly FolderEntry[] = [];
  /**
   * Indexes into entries, so they mean nothing once show has put in another list.
   */
  private selected = new Set<number>();
  /**
   * The row that keys move from; -1 until a row is picked, so that the first ArrowDown lands on
   * row 0.
   */
  private cursor = -1;
  /**
   * The end of a range that stays put while Shift moves the other end.
   */
  private anchor = 0;
  private typed = '';
  private lastTyped = 0;

  constructor(private readonly options: FileListOptions) {
    this.rows = element('div', {
      class: 'rows',
      role: 'listbox',
      tabindex: '0',
      'aria-multiselectable': options.takesSeveral && 'true',
    });
    this.element = element('div', { class: 'list' }, this.header, this.rows);
    this.rows.addEventListener('mousedown', event => this.press(event));
    this.rows.addEventListener('dblclick', event => {
      if (this.indexAt(event) >= 0) options.activated();
    });
    this.rows.addEventListener('keydown', event => this.hearKey(event));
  }

  get selection(): readonly FolderEntry[] {
    // The set keeps the order in which rows were added, so the indexes are sorted, as numbers, to
    // give the entries in list order.
    return [...this.selected].sort((one, other) => one - other).map(index => this.entries[index]!);
  }

  /**
   * @param folder its name
   * @param remark what to say when there are none
   */
  show(folder: string, entries: readonly FolderEntry[], order: EntryOrder, remark: string) {
    this.rows.ariaLabel = folder;
    this.entries = entries;
    this.selected.clear();
    this.cursor = -1;
    this.header.replaceChildren(...COLUMNS.map(column => this.headerCell(column, order)));
    this.rows.replaceChildren(
      ...(entries.length > 0
        ? entries.map(entry => rowOf(entry))
        : [element('p', { class: 'empty' }, remark)]),
    );
    this.rows.scrollTop = 0;
    this.options.selectionChanged();
  }

  select(name: string) {
    const index = this.entries.findIndex(entry => entry.name === name);
    if (index >= 0) this.moveTo(index, false);
  }

  focus() {
    this.rows.focus();
  }

  private headerCell([column, label]: (typeof COLUMNS)[number], order: EntryOrder) {
    const sign = order.column !== column ? '' : order.isDescending ? ' ↓' : ' ↑';
    const cell = element(
      'button',
      { type: 'button', class: column },
      this.options.texts[label] + sign,
    );
    cell.addEventListener('click', () => this.options.reordered(column));
    return cell;
  }

  private press(event: MouseEvent) {
    const index = this.indexAt(event);
    if (event.button !== 0 || index < 0) return;
    if (this.options.takesSeveral && (event.ctrlKey || event.metaKey)) {
      // delete returns false when the row was not selected, and only then is it added, so the
      // click toggles.
      if (!this.selected.delete(index)) this.selected.add(index);
      this.cursor = this.anchor = index;
      this.mark();
    } else {
      this.moveTo(index, event.shiftKey);
    }
  }

  private indexAt(event: MouseEvent): number {
    const row = (event.target as Element).closest('.row');
    // The remark in an empty folder is no row, and a click beside the rows finds none; both give
    // -1, which the callers ignore.
    return row ? [...this.rows.children].indexOf(row) : -1;
  }

  private hearKey(event: KeyboardEvent) {
    if (event.altKey) return;
    // One row less than fits, so that a row stays in sight: 300 pixels give 10 - 1 = 9. At least
    // 1, or the page keys would not move in a very low list.
    const page = Math.max(1, Math.floor(this.rows.clientHeight / ROW_HEIGHT) - 1);
    // Targets may lie outside the list, since moveTo clamps them. ArrowUp gives 0 for a cursor of
    // -1, 0 or 1.
    const target = {
      ArrowDown: this.cursor + 1,
      ArrowUp: Math.max(this.cursor, 1) - 1,
      PageDown: this.cursor + page,
      PageUp: this.cursor - page,
      Home: 0,
      End: this.entries.length - 1,
    }[event.key];
    if (target !== undefined) this.moveTo(target, event.shiftKey);
    else if (event.key === 'Enter') this.options.activated();
    else if (event.ctrlKey && letterOfKey(event) === 'A') this.selectAll();
    else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) this.find(event.key);
    else return;
    event.preventDefault();
  }

  /** Goes to the entry whose name begins with what is being typed. */
  private find(letter: string) {
    const now = Date.now();
    // "d" and then "o" within 900 ms looks for "do"; after a longer pause "o" starts afresh.
    // Letters that match nothing still count.
    this.typed = now - this.lastTyped > TYPING_MS ? letter : this.typed + letter;
    this.lastTyped = now;
    const wanted = this.typed.toLocaleLowerCase(systemLanguage);
    const index = this.entries.findIndex(({ name }) =>
      name.toLocaleLowerCase(systemLanguage).startsWith(wanted),
    );
    if (index >= 0) this.moveTo(index, false);
  }

  private selectAll() {
    if (!this.options.takesSeveral) return;
    this.selected = new Set(this.entries.keys());
    this.mark();
  }

  private moveTo(target: number, extends_: boolean) {
    if (this.entries.length === 0) return;
    const index = Math.min(Math.max(target, 0), this.entries.length - 1);
    this.cursor = index;
    if (!extends_ || !this.options.takesSeveral) this.anchor = index;
    // With the anchor at 2, Shift to 5 selects 2 to 5, and Shift to 1 then selects 1 to 2. Without
    // Shift the anchor has just moved to index, which leaves a range of one.
    const [first, last] = [Math.min(this.anchor, index), Math.max(this.anchor, index)];
    this.selected = new Set(Array.from({ length: last - first + 1 }, (_, step) => first + step));
    this.mark();
    this.rows.children[index]!.scrollIntoView({ block: 'nearest' });
  }

  private mark() {
    for (const [index, row] of [...this.rows.children].entries()) {
      row.setAttribute('aria-selected', String(this.selected.has(index)));
    }
    // Screen readers read the row, though the list has the focus.
    this.rows.ariaActiveDescendantElement = this.rows.children[this.cursor] ?? null;
    this.options.selectionChanged();
  }
}

const ROW_HEIGHT = 30;

function rowOf({ name, isFolder, size, modifiedAt }: FolderEntry): HTMLElement {
  return element(
    'div',
    { class: 'row', role: 'option', 'aria-selected': 'false' },
    fileIcon(isFolder ? 'folder' : 'file'),
    element('span', { class: 'name', title: name, dir: 'auto' }, name),
    element('span', { class: 'size' }, isFolder ? '' : sizeText(size)),
    element('span', { class: 'modifiedAt' }, dates.format(modifiedAt)),
  );
}

/** As people know sizes from their file manager: 1 kB is 1000 bytes. */
function sizeText(size: number): string {
  // Each three digits go one unit up: 1500000 has a logarithm of about 6.18, so step 2, and reads
  // as 1.5 MB. Zero is counted as 1 because its logarithm is minus infinity, and sizes past
  // terabytes stay in terabytes.
  const step = Math.min(UNITS.length - 1, Math.floor(Math.log10(Math.max(size, 1)) / 3));
  const format = {
    style: 'unit',
    unit: UNITS[step],
    unitDisplay: step === 0 ? 'long' : 'short',
    maximumFractionDigits: step > 1 ? 1 : 0,
  } as const;
  return new Intl.NumberFormat(systemLanguage, format).format(size / 1000 ** step);
}
