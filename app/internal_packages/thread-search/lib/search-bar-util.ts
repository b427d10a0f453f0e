import {
  CategoryStore,
  ContactStore,
  DatabaseStore,
  SearchQueryParser,
  Thread,
  localized,
  plainLetters,
  type Category,
} from 'quenby-exports';

/** A line below the search field. */
export interface Suggestion {
  /** Such as "from", to be written before the term. */
  readonly token?: string;
  /** Empty while the person still has to say more. */
  readonly term: string;
  readonly description: string;
  /** The conversation with the subject that is suggested. */
  readonly thread?: Thread;
}

/** What can stand behind a token. A folder is not always searched for by the name that it shows. */
export type TermSuggestion = string | { readonly name: string; readonly searchedAs: string };

type TermSource = (
  term: string,
  accountIds: readonly string[],
) => Promise<readonly TermSuggestion[]>;

export interface TokenSuggestion extends Suggestion {
  readonly token: string;
  readonly hidden?: true;
  readonly termSuggestions: readonly string[] | TermSource;
}

export interface TokenAndTerm {
  readonly token: string | null;
  readonly term: string | null;
  readonly index: number;
  readonly length: number;
}

/**
 * Finds the tokens of a query while it is being typed: also their first letters, and terms whose
 * closing quotation mark is still to come. What a query means is up to its parser. The groups are
 * the blank before the token, the token, and the term.
 */
export function TokenAndTermRegexp(): RegExp {
  const words = [
    ...['i[ns]?', 's[iu]?[nb]?[cj]?e?c?t?', 'fr?o?m?', 'to?', 'ha?s?'],
    ...['be?f?o?r?e?', 'af?t?e?r?'],
  ];
  return new RegExp(`(^|\\s)(${words.join('|')})(?::?\\s?$|:\\s?("[^"]*"?|\\S+))`, 'gi');
}

/** The token that the caret is in, or at the edge of. */
export function getCurrentTokenAndTerm(query: string, insertionIndex: number): TokenAndTerm {
  for (const match of query.replace(/\s/g, ' ').matchAll(TokenAndTermRegexp())) {
    const [{ length }, , token, term = ''] = match;
    const { index } = match;
    if (index > insertionIndex || index + length < insertionIndex) continue;
    return {
      token: token!,
      term: term.replace(/"$/, '').replace(/^"/, '').toLowerCase(),
      index,
      length,
    };
  }
  return { token: null, term: null, index: -1, length: 0 };
}

export function wrapInQuotes(text: string): string {
  return `"${text.replaceAll('"', '')}"`;
}

const RANKED_ROLES = ['trash', 'spam', 'all', 'sent', 'snoozed', 'important', 'inbox'];
const LOWEST_RANK = 14;

/** The folders that people look into most come first. */
export function rankOfRole(role: string | null | undefined): number {
  const rank = RANKED_ROLES.indexOf(role ?? '');
  return rank === -1 ? -1000 : LOWEST_RANK + rank;
}

const MOST_CATEGORIES = 8;
const MOST_CONTACTS = 5;
const MOST_THREADS = 10;

/** The newest conversations with the text in their subject. */
export async function getThreadSuggestions(
  term: string,
  accountIds: readonly string[],
): Promise<readonly Thread[]> {
  const query = DatabaseStore.findAll<Thread>(Thread, { inAllMail: true }).structuredSearch(
    SearchQueryParser.parse(`subject:${wrapInQuotes(term)}`),
  );
  if (accountIds.length === 1) query.where({ accountId: accountIds[0] });
  return query
    .order(Thread.attributes.lastMessageReceivedTimestamp.descending())
    .limit(MOST_THREADS)
    .background();
}

/** Addresses and names that begin with the text. */
export async function getContactSuggestions(term: string): Promise<readonly string[]> {
  const limit = { limit: MOST_CONTACTS };
  const contacts = await (term
    ? ContactStore.searchContacts(term, limit)
    : ContactStore.topContacts(limit));
  const texts = contacts.flatMap(({ email, name }) => [email, name]).filter(Boolean);
  const start = plainLetters(term);
  return [...new Set(texts)].filter(text => plainLetters(text).startsWith(start));
}

/** Folders and labels whose name begins with the text. */
export async function getCategorySuggestions(
  term: string,
  accountIds: readonly string[],
): Promise<readonly TermSuggestion[]> {
  const categories = CategoryStore.categories()
    .filter(({ accountId }) => accountIds.includes(accountId))
    .sort((one, other) => rankOfRole(other.role) - rankOfRole(one.role));
  const byName = new Map<string, Category>();
  for (const category of categories) {
    const { shownName } = category;
    if (!byName.has(shownName)) byName.set(shownName, category);
  }
  const start = plainLetters(term);
  const begins = (name: string) => plainLetters(name).startsWith(start);
  return [...byName]
    .filter(([name, { displayName }]) => begins(name) || begins(displayName))
    .slice(0, MOST_CATEGORIES)
    .map(([name, { role, displayName }]) => ({ name, searchedAs: role || displayName }));
}

const DATES = ['yesterday', '2 days ago', 'last week', 'last month', '>=2018/05/31'];

export const TokenSuggestions: readonly TokenSuggestion[] = [
  ...['from', 'to'].map(token => ({
    token,
    term: '',
    description: localized('an email address'),
    termSuggestions: getContactSuggestions,
  })),
  {
    token: 'in',
    term: '',
    description: localized('folder or label'),
    termSuggestions: getCategorySuggestions,
  },
  ...['before', 'since', 'after'].map(token => ({
    token,
    term: '',
    description: localized('date received or range'),
    termSuggestions: DATES,
    // It means the same as "since".
    ...(token === 'after' && ({ hidden: true } as const)),
  })),
  {
    token: 'is',
    term: '',
    description: 'unread, starred',
    termSuggestions: ['unread', 'starred'],
  },
  { token: 'has', term: '', description: 'attachment', termSuggestions: ['attachment'] },
  { token: 'subject', term: '', description: localized('an email subject'), termSuggestions: [] },
];

/** For an empty field. The search bar knows this very list. */
export const TokenSuggestionsForEmpty: readonly Suggestion[] = TokenSuggestions.filter(
  ({ hidden }) => !hidden,
);
