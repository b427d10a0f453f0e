import { hub } from '../../global/hub';
import { MatchCompatibleQueryCondenser, searchablePart } from './condensed-query';
import {
  SearchQueryExpressionVisitor,
  describe,
  type AndQueryExpression,
  type CompositeQueryExpression,
  type DateQueryExpression,
  type MatchQueryExpression,
  type NotQueryExpression,
  type OrQueryExpression,
  type QueryExpression,
  type StarredStatusQueryExpression,
  type UnreadStatusQueryExpression,
} from './search-query-ast';

/** Turns a parsed search into a condition over the local database. */
export class LocalSearchQueryBackend {
  constructor(private readonly modelClassName: string) {}

  /** An empty text restricts nothing. */
  compile(tree: QueryExpression): string {
    // A search for "&" alone shall find nothing, and not everything.
    const searchable = searchablePart(tree) ?? tree;
    const condensed = new MatchCompatibleQueryCondenser().visitAndGetResult(searchable);
    return new StructuredSearchQueryVisitor(this.modelClassName).visitAndGetResult(condensed);
  }
}

/** Writes a condensed tree as SQL. */
class StructuredSearchQueryVisitor extends SearchQueryExpressionVisitor<string> {
  constructor(private readonly modelClassName: string) {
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

  override visitMatch({ rawQuery }: MatchQueryExpression): void {
    const table = `\`${this.modelClassName}Search\``;
    const match = rawQuery.replaceAll("'", "''");
    this.result = `(${this.column('id')} IN (SELECT \`content_id\` FROM ${table} WHERE ${table} MATCH '${match}'))`;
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
    const date: Date | null = hub().DateUtils.getChronoPast().parseDate(text.token.s);
    const seconds = date && Math.floor(date.getTime() / 1000);
    const comparator = direction === 'before' ? '<' : '>';
    this.result =
      seconds === null
        ? ''
        : `(${this.column('lastMessageReceivedTimestamp')} ${comparator} ${seconds})`;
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

  /** Empty also for a date that means nothing: the other conditions go on without it. */
  private conditionOf(operand: QueryExpression | undefined): string {
    return operand ? this.visitAndGetResult(operand) : '';
  }

  private column(name: string): string {
    return `\`${this.modelClassName}\`.\`${name}\``;
  }
}

function unreachable(node: QueryExpression): never {
  throw new Error(`Unreachable: ${describe(node)}`);
}
