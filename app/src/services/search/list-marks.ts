interface List {
  /** The number of its next item; none where items have bullets. */
  next: number | null;
  /** "a", "A", "i" or "I" where its items have letters or Roman numbers. */
  readonly numbering: string;
  /** Before the first line of the present item, as wide as the indent of its others. */
  mark: string;
  isWritten: boolean;
}

const FIRST_NUMBER = /\sstart\s*=\s*["']?(\d{1,9})/i;
const OWN_NUMBER = /\svalue\s*=\s*["']?(\d{1,9})/i;
const NUMBERING = /\stype\s*=\s*["']?([ai])\b/i;

const DEEPEST_INDENT = 20;

/** Bullets, numbers and indents of the lists in HTML, for text that has no other way to show them. */
export class ListMarks {
  private readonly lists: List[] = [];

  open(name: string, tag: string): void {
    if (name === 'ul') this.lists.push({ next: null, numbering: '', mark: '', isWritten: false });
    else if (name === 'ol') {
      const next = Number(FIRST_NUMBER.exec(tag)?.[1] ?? 1);
      const numbering = NUMBERING.exec(tag)?.[1] ?? '';
      this.lists.push({ next, numbering, mark: '', isWritten: false });
    } else if (name === 'li') this.openItem(tag);
  }

  close(name: string): void {
    if (name === 'ul' || name === 'ol') this.lists.pop();
  }

  /** What belongs before the next line of text. */
  beforeLine(): string {
    const marks = this.lists.slice(0, DEEPEST_INDENT).map(list => {
      if (list.isWritten) return ' '.repeat(list.mark.length);
      list.isWritten = true;
      return list.mark;
    });
    return marks.join('');
  }

  private openItem(tag: string) {
    const list = this.lists.at(-1);
    if (!list) return;
    list.isWritten = false;
    if (list.next === null) {
      list.mark = '- ';
      return;
    }
    const number = Number(OWN_NUMBER.exec(tag)?.[1] ?? list.next);
    list.mark = `${numbered(number, list.numbering)}. `;
    list.next = number + 1;
  }
}

const ROMAN: readonly (readonly [number, string])[] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
];

/** As browsers number a list of that type. They, too, go back to digits where Roman ones end. */
function numbered(number: number, type: string): string {
  const isRoman = /i/i.test(type);
  if (type === '' || number < 1 || (isRoman && number > 3999)) return String(number);
  const text = isRoman ? romanNumber(number) : lettersOf(number);
  return type === type.toUpperCase() ? text.toUpperCase() : text;
}

function romanNumber(number: number): string {
  let text = '';
  let left = number;
  for (const [value, letters] of ROMAN) {
    text += letters.repeat(Math.floor(left / value));
    left %= value;
  }
  return text;
}

/** "z" is followed by "aa". */
function lettersOf(number: number): string {
  const place = number - 1;
  const last = String.fromCharCode('a'.charCodeAt(0) + (place % 26));
  return place < 26 ? last : lettersOf(Math.floor(place / 26)) + last;
}
