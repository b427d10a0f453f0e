import { SearchQueryAST } from 'quenby-exports';

/** A folder or label, by what the search knows it by. */
export interface Place {
  readonly role?: string | null;
  readonly displayName: string;
}

type Tree = SearchQueryAST.QueryExpression;

/** Whether the search asks for mail in other places: then mail that lies here only is not found. */
export function leavesOut(tree: Tree | undefined, place: Place): boolean {
  if (tree instanceof SearchQueryAST.InQueryExpression) {
    // As freely as the search compares them, or freer: what it finds must not go.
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

/** Only letters and digits, without accents. */
const plain = (text: string) =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
