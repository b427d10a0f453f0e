import { SearchQueryAST } from 'quenby-exports';

/** A folder or label, by what the search knows it by. */
export interface Place {
  readonly role?: string | null;
  readonly displayName: string;
}

type Tree = SearchQueryAST.QueryExpression;

/** Those that the search asks for; none when it goes through all of them. */
export function placesAskedFor<Kind extends Place>(tree: Tree, places: readonly Kind[]): Kind[] {
  const others = places.filter(place => !leavesOut(tree, place));
  return others.length < places.length ? others : [];
}

/** Whether the search asks for mail in other places: then mail that lies here only is not found. */
export function leavesOut(tree: Tree | undefined, place: Place): boolean {
  if (tree instanceof SearchQueryAST.InQueryExpression) {
    // As the search compares them: by the beginnings of words, so that "work" finds no "Homework".
    return !plain(place.role || place.displayName).includes(plain(tree.text.token.s));
  }
  if (tree instanceof SearchQueryAST.AndQueryExpression) {
    return leavesOut(tree.e1, place) || leavesOut(tree.e2, place);
  }
  if (tree instanceof SearchQueryAST.OrQueryExpression) {
    return leavesOut(tree.e1, place) && leavesOut(tree.e2, place);
  }
  return false;
}

/** Each row of a list asks about all folders. */
const known = new Map<string, string>();

/**
 * Only letters and digits, without accents, and a blank before each word. Scripts without small letters may put no
 * blanks between words: there, each letter counts as one.
 */
function plain(text: string): string {
  let words = known.get(text);
  if (words === undefined) {
    const letters = text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
    const parted = letters.replace(/\p{Lo}/gu, ' $& ').replace(/[^\p{L}\p{N}]+/gu, ' ');
    words = ` ${parted.trim()}`;
    known.set(text, words);
  }
  return words;
}
