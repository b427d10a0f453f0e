import { Path, Text, type Point, type Range } from 'slate';
import type { EditorMark, LiveEditor } from './document-model';

/**
 * The text around a place as far as no inline interrupts it. The editor parts it where its format
 * changes; for whoever types, it is one.
 */
export class TextRun {
  readonly text: string;
  /** Where the place is in the text. */
  readonly offset: number;
  private readonly parts: readonly { path: Path; text: string; marks: readonly EditorMark[] }[];

  constructor(
    private readonly editor: LiveEditor,
    place: Point,
  ) {
    const parentPath = Path.parent(place.path);
    const siblings = editor.node(parentPath)[0] as { children: readonly unknown[] };
    const index = place.path.at(-1)!;
    let first = index;
    while (Text.isText(siblings.children[first - 1])) first--;
    const parts = [];
    for (let each = first; Text.isText(siblings.children[each]); each++) {
      const { text, marks = [] } = siblings.children[each] as Text;
      parts.push({ path: [...parentPath, each], text, marks });
    }
    this.parts = parts;
    this.text = parts.map(({ text }) => text).join('');
    this.offset = lengthOf(parts.slice(0, index - first)) + place.offset;
  }

  get before(): string {
    return this.text.slice(0, this.offset);
  }

  get after(): string {
    return this.text.slice(this.offset);
  }

  /** Of two places between characters with different formats the one that stands first. */
  pointAt(offset: number): Point {
    let left = offset;
    for (const { path, text } of this.parts) {
      if (left <= text.length) return { path, offset: left };
      left -= text.length;
    }
    const last = this.parts.at(-1)!;
    return { path: last.path, offset: last.text.length };
  }

  rangeOf(start: number, end: number): Range {
    return { anchor: this.pointAt(start), focus: this.pointAt(end) };
  }

  /** Does nothing to an empty part, of which the editor would delete the character behind it. */
  delete(start: number, end: number): void {
    if (start < end) this.editor.delete({ at: this.rangeOf(start, end) });
  }

  /** The formats of the character that begins at this offset. */
  marksOfCharacter(offset: number): readonly EditorMark[] {
    let left = offset;
    for (const { text, marks } of this.parts) {
      if (left < text.length) return marks;
      left -= text.length;
    }
    return [];
  }
}

const lengthOf = (parts: readonly { text: string }[]) =>
  parts.reduce((sum, { text }) => sum + text.length, 0);
