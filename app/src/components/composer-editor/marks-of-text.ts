import { isEqual } from '../../flux/models/utils/equality';
import type { EditorMark } from './document-model';

type Marks = readonly EditorMark[] | undefined;

/** Without any, a text has no list either: only then is it equal to text that never had one. */
const orNone = (marks: readonly EditorMark[]): Marks => (marks.length ? marks : undefined);

export const HIGHLIGHT_TYPE = 'highlight';
const isHighlight = ({ type }: EditorMark) => type === HIGHLIGHT_TYPE;

/** A highlight stays around all others, since it is drawn with a colour for text that has none. */
export function withMark(marks: Marks = [], mark: EditorMark): Marks {
  if (marks.some(each => isEqual(each, mark))) return marks;
  const highlight = marks.filter(isHighlight);
  if (highlight.length === 0) return [...marks, mark];
  // The inner one is the one that shows.
  if (isHighlight(mark)) return marks;
  return [...marks.filter(each => !isHighlight(each)), mark, ...highlight];
}

export function withoutMarks(marks: Marks = [], type: string): Marks {
  return marks.some(mark => mark.type === type)
    ? orNone(marks.filter(mark => mark.type !== type))
    : orNone(marks);
}
