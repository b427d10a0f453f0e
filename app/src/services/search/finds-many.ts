import { DatabaseStore } from '../../flux/stores/database-store';
import type { QueryExpression } from './search-query-ast';
import { LocalSearchQueryBackend } from './search-query-backend-local';

/** From here on it is quicker to look through the conversations in their order than to sort results. */
const MANY_RESULTS = 5000;

/** Whether so many conversations contain the words that the database should look for them in another way. */
export async function findsManyThreads(tree: QueryExpression): Promise<boolean> {
  const count = new LocalSearchQueryBackend('Thread').countStatement(tree, MANY_RESULTS);
  const rows = count ? await DatabaseStore._query(count, [], true) : undefined;
  return (rows as readonly { readonly found: number }[] | undefined)?.[0]?.found === MANY_RESULTS;
}
