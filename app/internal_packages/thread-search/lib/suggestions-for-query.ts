import type { Thread } from 'quenby-exports';
import {
  TokenAndTermRegexp,
  TokenSuggestions,
  TokenSuggestionsForEmpty,
  getContactSuggestions,
  getCurrentTokenAndTerm,
  getThreadSuggestions,
  wrapInQuotes,
  type Suggestion,
  type TermSuggestion,
} from './search-bar-util';

export interface TypedQuery {
  readonly query: string;
  /** The caret, in characters from the beginning. */
  readonly insertionIndex: number;
  /** What the search bar has written by itself. It counts as nothing. */
  readonly initialQuery: string;
  readonly accountIds: readonly string[];
}

type Suggestions = readonly Suggestion[];

/** Asks for people, folders or mail, which takes a moment. */
type Lookup = () => Promise<Suggestions>;

const SHORTEST_FREE_TEXT = 3;
const MOST_FREE_TEXT_SUGGESTIONS = 10;
const AFTER_ALL_OTHERS = 10_000;

/** What may complete a query at the caret. */
export function suggestionsFor(typed: TypedQuery): Suggestions | Lookup {
  const { initialQuery, accountIds } = typed;
  let { query, insertionIndex } = typed;
  if (query.startsWith(initialQuery)) {
    query = query.slice(initialQuery.length);
    insertionIndex -= initialQuery.length;
  }
  const { token, term } = getCurrentTokenAndTerm(query, insertionIndex);
  if (token) return forToken(token, term!, accountIds);
  if (query === '') return TokenSuggestionsForEmpty;
  const isFreeText = query.length >= SHORTEST_FREE_TEXT && !TokenAndTermRegexp().test(query.trim());
  return isFreeText ? () => forFreeText(query, accountIds) : [];
}

function forToken(
  token: string,
  term: string,
  accountIds: readonly string[],
): Suggestions | Lookup {
  const rows = TokenSuggestions.filter(row => row.token.startsWith(token));
  const [first] = rows;
  if (first?.token !== token) return rows;
  const { termSuggestions: source } = first;
  const written = (terms: readonly TermSuggestion[]) => terms.map(one => forTerm(token, one));
  return typeof source === 'function'
    ? async () => written(await source(term, accountIds))
    : written(source.filter(value => value.startsWith(term) && value !== term));
}

function forTerm(token: string, found: TermSuggestion): Suggestion {
  const { name, searchedAs } =
    typeof found === 'string' ? { name: found, searchedAs: found } : found;
  return {
    token,
    term: wrapInQuotes(searchedAs),
    description: name.includes(' ') ? wrapInQuotes(name) : name,
  };
}

/** People, and subjects of conversations. Those that begin with the text come first. */
async function forFreeText(query: string, accountIds: readonly string[]): Promise<Suggestions> {
  const text = query.toLowerCase();
  const [threads, contacts] = await Promise.all([
    getThreadSuggestions(query, accountIds),
    getContactSuggestions(text),
  ]);
  const suggestions: Suggestion[] = [
    ...contacts.map(contact => ({ term: wrapInQuotes(contact), description: contact })),
    // Of several with the same subject, the newest.
    ...threads.filter(isFirstOfSubject).map(thread => ({
      term: wrapInQuotes(thread.subject),
      description: thread.subject,
      thread,
    })),
  ];
  const placeOf = ({ description }: Suggestion) => {
    const place = description.toLowerCase().indexOf(text);
    return place === -1 ? AFTER_ALL_OTHERS : place;
  };
  return suggestions
    .sort((one, other) => placeOf(one) - placeOf(other))
    .slice(0, MOST_FREE_TEXT_SUGGESTIONS);
}

const isFirstOfSubject = ({ subject }: Thread, index: number, threads: readonly Thread[]) =>
  threads.findIndex(other => other.subject === subject) === index;

/** The query after a suggestion has been chosen. It ends with a blank, to be typed on behind it. */
export function queryWithSuggestion(
  { query, insertionIndex }: Pick<TypedQuery, 'query' | 'insertionIndex'>,
  { token, term }: Suggestion,
): string {
  if (!token) return withBlank(term);
  const { index, length } = getCurrentTokenAndTerm(query, insertionIndex);
  const start = index === -1 ? query.length : index;
  const parts = [query.slice(0, start), `${token}:${term}`, query.slice(start + length)];
  return withBlank(
    parts
      .map(part => part.trim())
      .filter(Boolean)
      .join(' '),
  );
}

const withBlank = (query: string) => (query.endsWith(' ') ? query : `${query} `);
