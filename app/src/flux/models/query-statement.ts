/**
 * The SQL text of a query. All values stand in the text, and equal queries give equal texts, so that
 * the text can be a query's identity.
 */
import type { Attribute } from '../attributes/attribute';
import { AttributeCollection } from '../attributes/attribute-collection';
import type { AttributeJoinedData } from '../attributes/attribute-joined-data';
import type { Matcher } from '../attributes/matcher';
import type { SortOrder } from '../attributes/sort-order';
import type { ModelClass } from './model';
import type { QueryRange } from './query-range';

export interface QueryDescription {
  readonly klass: ModelClass;
  /** All of them must hold. */
  readonly matchers: readonly Matcher[];
  readonly orders: readonly SortOrder[];
  readonly range: QueryRange;
  /** Values from side tables that come with each model. */
  readonly included: readonly AttributeJoinedData[];
  readonly leftOut: readonly Attribute[];
  readonly isDistinct: boolean;
  readonly content: 'models' | 'ids' | 'count';
}

/** An empty clause leaves its blank behind, which is part of the text. */
export function statementText(query: QueryDescription): string {
  const distinct = query.isDistinct ? ' DISTINCT' : '';
  const select = `SELECT${distinct} ${columnsSQL(query)} FROM \`${query.klass.name}\``;
  const order = orderSQL(query);
  const limit = limitSQL(query.range);

  const joinMatchers = withoutComposites(query.matchers).filter(isJoinMatcher);
  const [joinMatcher] = joinMatchers;
  if (joinMatcher && joinMatchers.length === 1 && isJoinTableEnough(query, joinMatcher)) {
    const selection = `${conditionsSQL(query)} ${order} ${limit}`;
    return `${select} WHERE \`id\` IN (${joinTableSQL(query, joinMatcher, selection)}) ${order}`;
  }
  return `${select} ${joinsAndConditionsSQL(query)} ${order} ${limit}`;
}

/** The single conditions, depth first. */
export function withoutComposites(matchers: readonly Matcher[]): Matcher[] {
  return matchers.flatMap(matcher => {
    const { children } = matcher as { children?: readonly Matcher[] };
    return children ? withoutComposites(children) : [matcher];
  });
}

/** Members that are read from their columns, not from the JSON. */
export function attributesFromColumns(klass: ModelClass): Attribute[] {
  return Object.values(klass.attributes).filter(
    attribute => attribute.needsColumn() && attribute.loadFromColumn,
  );
}

function columnsSQL({ klass, included, leftOut, content }: QueryDescription): string {
  if (content === 'count') return 'COUNT(*) as count';
  if (content === 'ids') return `\`${klass.name}\`.\`id\``;
  const more = [
    ...attributesFromColumns(klass).map(attribute => attribute.tableColumn),
    ...included.map(attribute => attribute.selectSQL()),
  ];
  const data = `\`${klass.name}\`.\`data\``;
  const paths = leftOut.map(({ jsonKey }) => `, '$.${jsonKey}'`).join('');
  const json = paths ? `json_remove(${data}${paths}) AS data` : data;
  return `${json}${more.map(column => `, ${column} `).join('')}`;
}

function orderSQL({ klass, orders, content }: QueryDescription): string {
  if (content === 'count' || orders.length === 0) return '';
  return ` ORDER BY ${orders.map(order => order.orderBySQL(klass)).join(', ')}`;
}

function limitSQL({ limit, offset }: QueryRange): string {
  const limitSQL = Number.isInteger(limit) ? `LIMIT ${limit}` : '';
  return Number.isInteger(offset) ? `${limitSQL} OFFSET ${offset}` : limitSQL;
}

function joinsAndConditionsSQL(query: QueryDescription): string {
  const joins = [
    ...query.matchers.map(matcher => matcher.joinSQL(query.klass)),
    ...query.included.map(attribute => attribute.includeSQL(query.klass)),
  ];
  const conditions = conditionsSQL(query);
  return joins.filter(Boolean).join(' ') + (conditions && ` WHERE ${conditions}`);
}

function conditionsSQL({ klass, matchers }: QueryDescription): string {
  const hasShortWay = matchers.some(leadsToFew);
  return matchers
    .map(matcher => {
      const sql = matcher.whereSQL(klass);
      // The plus keeps SQLite from looking through all messages of the account instead.
      return hasShortWay && matcher.attr?.modelKey === 'accountId' ? `+${sql}` : sql;
    })
    .filter(Boolean)
    .join(' AND ');
}

/** Whether an index finds the few messages for which the condition holds. */
function leadsToFew({ attr, comparator, val }: Matcher): boolean {
  switch (attr?.modelKey) {
    case 'headerMessageId':
    case 'threadId':
      return comparator === '=';
    case 'draft':
      return comparator === '!=' && val === 0;
    default:
      return false;
  }
}

/**
 * Whether the join table's copies of the owner's columns are enough to choose the rows. Then a page
 * comes out of its index, and the class's table is only read for the rows on that page.
 */
function isJoinTableEnough(query: QueryDescription, joinMatcher: Matcher): boolean {
  const copied = (joinMatcher.attr as AttributeCollection).joinQueryableBy;
  const isAnswered = ({ attr }: Matcher) =>
    attr !== null && (attr.modelKey === 'id' || copied.includes(attr.modelKey));
  return (
    Number.isInteger(query.range.limit) &&
    // The statement around it joins no side table.
    query.included.length === 0 &&
    withoutComposites(query.matchers).every(
      matcher => matcher === joinMatcher || isAnswered(matcher),
    ) &&
    query.orders.every(order => copied.includes(order.attr.modelKey))
  );
}

function joinTableSQL(
  { klass }: QueryDescription,
  joinMatcher: Matcher,
  selection: string,
): string {
  const joinTable = (joinMatcher.attr as AttributeCollection).tableNameForJoinAgainst(klass);
  const owner = [`\`${klass.name}\``, `\`${joinMatcher.joinTableRef()}\``];
  // Quoted texts are passed over: a value may look like one of the names.
  const onJoinTable = selection.replace(/'(?:[^']|'')*'|`[^`]*`/g, part =>
    owner.includes(part) ? `\`${joinTable}\`` : part,
  );
  // An object has a row for each of its items: without DISTINCT it would fill a page several times.
  return `SELECT DISTINCT \`id\` FROM \`${joinTable}\` WHERE ${onJoinTable}`;
}

function isJoinMatcher(matcher: Matcher): boolean {
  return matcher.attr instanceof AttributeCollection;
}
