import { withLatinDigits } from '../../dates/typed-digits';
import { hub } from '../../global/hub';
import { MatchCompatibleQueryCondenser, searchablePart } from './condensed-query';
import {
  MatchQueryExpression,
  SearchQueryExpressionVisitor,
  describe,
  type AndQueryExpression,
  type CompositeQueryExpression,
  type DateQueryExpression,
  type NotQueryExpression,
  type OrQueryExpression,
  type QueryExpression,
  type StarredStatusQueryExpression,
  type UnreadStatusQueryExpression,
} from './search-query-ast';

export interface SearchConditionOptions {
  /** For conversations: goes through them in their order, instead of sorting all that are found. */
  readonly findsMany?: boolean;
}

/** Turns a parsed search into a condition over the local database. */
export class LocalSearchQueryBackend {
  constructor(
    private readonly modelClassName: string,
    private readonly options: SearchConditionOptions = {},
  ) {}

  /** An empty text restricts nothing. */
  compile(tree: QueryExpression): string {
    const { modelClassName, options } = this;
    const visitor = new StructuredSearchQueryVisitor(modelClassName, options);
    return visitor.visitAndGetResult(condense(tree));
  }

  /** A statement that counts up to `most` results; undefined for a search that asks for more than words. */
  countStatement(tree: QueryExpression, most: number): string | undefined {
    const words = condense(tree);
    if (!(words instanceof MatchQueryExpression)) return undefined;
    const found = matchingRows(this.modelClassName, '1', words);
    return `SELECT COUNT(*) AS found FROM (${found} LIMIT ${most})`;
  }
}

function condense(tree: QueryExpression): QueryExpression {
  // A search for "&" alone shall find nothing, and not everything.
  const searchable = searchablePart(tree) ?? tree;
  return new MatchCompatibleQueryCondenser().visitAndGetResult(searchable);
}

function matchingRows(className: string, column: string, { rawQuery }: MatchQueryExpression) {
  const table = `\`${className}Search\``;
  const match = rawQuery.replaceAll("'", "''");
  return `SELECT ${column} FROM ${table} WHERE ${table} MATCH '${match}'`;
}

/** Writes a condensed tree as SQL. */
class StructuredSearchQueryVisitor extends SearchQueryExpressionVisitor<string> {
  constructor(
    private readonly modelClassName: string,
    private readonly options: SearchConditionOptions,
  ) {
    super();
  }

  override visitAnd(node: AndQueryExpression): void {
    this.join(node, 'AND');
  }

  override visitOr(node: OrQueryExpression): void {
    this.join(node, 'OR');
  }

  override visitNot({ e1, e2 }: NotQueryExpression): void {
    const left = this.conditionOf(e1);
    const right = this.conditionOf(e2);
    this.result = right ? `(${left && `${left} AND `}NOT ${right})` : left;
  }

  override visitMatch(node: MatchQueryExpression): void {
    const id = this.column('id');
    if (!this.options.findsMany) {
      this.result = `(${id} IN (${matchingRows(this.modelClassName, '`content_id`', node)}))`;
      return;
    }
    // To read the ids of 50,000 results takes ten times as long as to read their row numbers.
    const rowNumber = `SELECT rowNumber FROM EngineSearchRow WHERE threadId = ${id}`;
    this.result = `((${rowNumber}) IN (${matchingRows(this.modelClassName, 'rowid', node)}))`;
  }

  override visitUnread({ status }: UnreadStatusQueryExpression): void {
    this.result = `(${this.column('unread')} ${status ? '>' : '='} 0)`;
  }

  override visitStarred({ status }: StarredStatusQueryExpression): void {
    this.result = `(${this.column('starred')} ${status ? '>' : '='} 0)`;
  }

  override visitHasAttachment(): void {
    this.result = `(${this.column('data')} NOT LIKE '%"attachmentCount":0%')`;
  }

  override visitDate({ text, direction }: DateQueryExpression): void {
    const date = dateIn(text.token.s);
    // With all mail in the list, nobody would see that the date has to be written otherwise.
    const seconds = date ? Math.floor(date.getTime() / 1000) : 'NULL';
    const comparator = direction === 'before' ? '<' : '>';
    this.result = `(${this.column('lastMessageReceivedTimestamp')} ${comparator} ${seconds})`;
  }

  override visitFrom(node: QueryExpression): void {
    unreachable(node);
  }

  override visitTo(node: QueryExpression): void {
    unreachable(node);
  }

  override visitSubject(node: QueryExpression): void {
    unreachable(node);
  }

  override visitGeneric(node: QueryExpression): void {
    unreachable(node);
  }

  override visitText(node: QueryExpression): void {
    unreachable(node);
  }

  override visitIn(node: QueryExpression): void {
    unreachable(node);
  }

  private join({ e1, e2 }: CompositeQueryExpression, operator: 'AND' | 'OR'): void {
    const left = this.conditionOf(e1);
    const right = this.conditionOf(e2);
    this.result = left && right ? `(${left} ${operator} ${right})` : left || right;
  }

  private conditionOf(operand: QueryExpression | undefined): string {
    return operand ? this.visitAndGetResult(operand) : '';
  }

  private column(name: string): string {
    return `\`${this.modelClassName}\`.\`${name}\``;
  }
}

const YEAR_OR_MONTH = /^(\d{4})(?:[-/.](\d{1,2}))?$/;

/** The library knows neither a year alone nor a month in numbers behind it. */
function dateIn(typed: string): Date | null {
  const text = withLatinDigits(typed).trim();
  const [, year, month = '1'] = YEAR_OR_MONTH.exec(text) ?? [];
  if (year) return new Date(Number(year), Number(month) - 1);
  return hub().DateUtils.getChronoPast().parseDate(text);
}

function unreachable(node: QueryExpression): never {
  throw new Error(`Unreachable: ${describe(node)}`);
}
