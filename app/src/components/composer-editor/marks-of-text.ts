import { isEqual } from '../../flux/models/utils/equality';
import type { EditorMark } from './document-model';

type Marks = readonly EditorMark[] | undefined;

/** Without any, a text has no list either: only then is it equal to text that never had one. */
const orNone = (marks: readonly EditorMark[]): Marks => (marks.length ? marks : undefined);

export function withMark(marks: Marks = [], mark: EditorMark): Marks {
  return marks.some(each => isEqual(each, mark)) ? marks : [...marks, mark];
}

export function withoutMarks(marks: Marks = [], type: string): Marks {
  return marks.some(mark => mark.type === type)
    ? orNone(marks.filter(mark => mark.type !== type))
    : orNone(marks);
}
