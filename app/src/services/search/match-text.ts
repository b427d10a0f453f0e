/*
 * Builds the text of a full-text query from the leaves up. Words are escaped first, a term then
 * puts them in quotation marks behind its column, and operators join the terms in brackets. The
 * texts are handed up through the inherited result. A condition on a column, or an operator
 * without both operands, ends in an error.
 */
import { searchedText } from '../../utils/searched-text';
import {
  SearchQueryExpressionVisitor,
  describe,
  type AndQueryExpression,
  type CompositeQueryExpression,
  type FromQueryExpression,
  type GenericQueryExpression,
  type InQueryExpression,
  type NotQueryExpression,
  type OrQueryExpression,
  type QueryExpression,
  type StarredStatusQueryExpression,
  type SubjectQueryExpression,
  type TermQueryExpression,
  type TextQueryExpression,
  type ToQueryExpression,
  type UnreadStatusQueryExpression,
} from './search-query-ast';

/** SQLite reads about 30 brackets within each other, and a sentence can have more words. */
const LONGEST_NESTED_CHAIN = 20;

/**
 * Writes a tree as one query of the full-text table. Each term is a phrase whose last word may go on,
 * within its column or anywhere.
 */
export class MatchQueryExpressionVisitor extends SearchQueryExpressionVisitor<string> {
  override visitAnd(node: AndQueryExpression): void {
    this.visitChain(node, 'AND');
  }

  override visitOr(node: OrQueryExpression): void {
    this.visitChain(node, 'OR');
  }

  override visitNot(node: NotQueryExpression): void {
    // NOT takes no part in the chains, because a NOT (b NOT c) and (a NOT b) NOT c find different
    // things.
    const [left, right] = operandsOf(node).map(operand => this.visitAndGetResult(operand));
    this.result = `(${left} NOT ${right})`;
  }

  override visitFrom({ text }: FromQueryExpression): void {
    this.result = `(from_ : ${this.phrase(text)})`;
  }

  override visitTo({ text }: ToQueryExpression): void {
    this.result = `(to_ : ${this.phrase(text)})`;
  }

  override visitSubject({ text }: SubjectQueryExpression): void {
    this.result = `(subject : ${this.phrase(text)})`;
  }

  override visitIn({ text }: InQueryExpression): void {
    this.result = `(categories : ${this.phrase(text)})`;
  }

  override visitGeneric({ text }: GenericQueryExpression): void {
    this.result = `(${this.phrase(text)})`;
  }

  override visitText({ token }: TextQueryExpression): void {
    // A quotation mark within a phrase has to be doubled, or it would end the phrase: a"b becomes
    // a""b.
    this.result = searchedText(token.s).replaceAll('"', '""');
  }

  override visitUnread(node: UnreadStatusQueryExpression): void {
    refuse(node);
  }

  override visitStarred(node: StarredStatusQueryExpression): void {
    refuse(node);
  }

  private phrase(text: TermQueryExpression['text']): string {
    // The star stands outside the quotation marks and makes a prefix of the last word, so "my fol"
    // finds "My Folder".
    return `"${this.visitAndGetResult(text)}"*`;
  }

  /** Terms with the same operator between them. Without brackets they mean the same. */
  private visitChain(node: CompositeQueryExpression, operator: 'AND' | 'OR'): void {
    const texts: string[] = [];
    let rest: QueryExpression = node;
    // Follows the right operands as long as the operator is the same. A left operand is visited by
    // itself and keeps its own brackets.
    while (rest.constructor === node.constructor) {
      const [left, right]: QueryExpression[] = operandsOf(rest as CompositeQueryExpression);
      texts.push(this.visitAndGetResult(left!));
      rest = right!;
    }
    texts.push(this.visitAndGetResult(rest));
    // Up to 20 texts are nested from the right: a, b, c give (a AND (b AND c)). More share one
    // pair of brackets. The loop has run at least once, so there are two texts or more and
    // reduceRight needs no start value.
    this.result =
      texts.length > LONGEST_NESTED_CHAIN
        ? `(${texts.join(` ${operator} `)})`
        : texts.reduceRight((right, left) => `(${left} ${operator} ${right})`);
  }
}

function operandsOf(node: CompositeQueryExpression): [QueryExpression, QueryExpression] {
  // An operator that lacks an operand is not match compatible, so past this check both can be
  // read.
  if (!node.isMatchCompatible()) refuse(node);
  return [node.e1!, node.e2!];
}

function refuse(node: QueryExpression): never {
  throw new Error(`Expected ${describe(node)} to be match compatible`);
}
