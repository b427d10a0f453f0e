/*
 * Splits a search between the full-text table and conditions on columns. The condenser walks the
 * tree from the top: where a part is match compatible, the other visitor writes it as one query
 * text, and where it is not, the operands are tried one by one. searchablePart is a separate pass
 * that drops terms without a letter or digit. It has to come first, because a condensed node holds
 * finished text and no terms that could still be dropped.
 */
import { MatchQueryExpressionVisitor } from './match-text';
import {
  CompositeQueryExpression,
  MatchQueryExpression,
  NotQueryExpression,
  SearchQueryExpressionVisitor,
  TermQueryExpression,
  type AndQueryExpression,
  type FromQueryExpression,
  type GenericQueryExpression,
  type InQueryExpression,
  type OrQueryExpression,
  type QueryExpression,
  type SubjectQueryExpression,
  type TextQueryExpression,
  type ToQueryExpression,
} from './search-query-ast';

type CompositeClass = new (e1?: QueryExpression, e2?: QueryExpression) => CompositeQueryExpression;

/** Puts one full-text query in the place of each largest part of a tree that it can find. */
export class MatchCompatibleQueryCondenser extends SearchQueryExpressionVisitor<QueryExpression> {
  private readonly matchTexts = new MatchQueryExpressionVisitor();

  override visitAnd(node: AndQueryExpression): void {
    this.visitComposite(node);
  }

  override visitOr(node: OrQueryExpression): void {
    this.visitComposite(node);
  }

  override visitNot(node: NotQueryExpression): void {
    this.visitComposite(node);
  }

  override visitFrom(node: FromQueryExpression): void {
    this.match(node);
  }

  override visitTo(node: ToQueryExpression): void {
    this.match(node);
  }

  override visitSubject(node: SubjectQueryExpression): void {
    this.match(node);
  }

  override visitIn(node: InQueryExpression): void {
    this.match(node);
  }

  override visitGeneric(node: GenericQueryExpression): void {
    this.match(node);
  }

  override visitText(node: TextQueryExpression): void {
    this.match(node);
  }

  override visitUnread(node: QueryExpression): void {
    this.result = node;
  }

  override visitStarred(node: QueryExpression): void {
    this.result = node;
  }

  override visitDate(node: QueryExpression): void {
    this.result = node;
  }

  override visitHasAttachment(node: QueryExpression): void {
    this.result = node;
  }

  private visitComposite(node: CompositeQueryExpression): void {
    if (node.isMatchCompatible()) {
      this.match(node);
      return;
    }
    // The first operand is finished before the second, and the result is set after both, because
    // visitAndGetResult empties it. A missing operand stays missing.
    const condense = (operand?: QueryExpression) => operand && this.visitAndGetResult(operand);
    // The class of the node is kept: "from:bob is:unread" gives an AND of one full-text query and
    // the untouched unread node.
    this.result = new (node.constructor as CompositeClass)(condense(node.e1), condense(node.e2));
  }

  private match(node: QueryExpression): void {
    this.result = new MatchQueryExpression(this.matchTexts.visitAndGetResult(node));
  }
}

/**
 * Without terms such as "&", which no index holds: together with them, other words would find nothing.
 * Undefined when there is nothing else.
 */
export function searchablePart(node: QueryExpression | undefined): QueryExpression | undefined {
  if (node instanceof TermQueryExpression) {
    // Letters and digits of any script count, so "c++" stays and "&" goes.
    return /[\p{L}\p{N}]/u.test(node.text.token.s) ? node : undefined;
  }
  if (!(node instanceof CompositeQueryExpression)) return node;
  const e1 = searchablePart(node.e1);
  const e2 = searchablePart(node.e2);
  // Giving back the same object is what tells the node above that nothing was dropped here.
  if (e1 === node.e1 && e2 === node.e2 && e2) return node;
  if (!e2) return e1;
  // What is left out stays left out, whatever stood before it.
  if (!e1 && !(node instanceof NotQueryExpression)) return e2;
  // "& NOT b" stays a NOT, now without a first operand. Giving back b alone would turn the meaning
  // round.
  return new (node.constructor as CompositeClass)(e1, e2);
}
