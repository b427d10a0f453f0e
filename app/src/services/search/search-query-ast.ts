/**
 * What a search means, as a tree. The parser makes it, and visitors turn it into conditions for
 * whoever does the searching. A node never changes.
 */

/** A word of a search, or what stood between quotation marks. */
export class SearchQueryToken {
  constructor(readonly s: string) {}

  equals(other: SearchQueryToken): boolean {
    return other.s === this.s;
  }
}

/**
 * Tests of the IMAP search expect error messages to begin with this text.
 */
const NOT_IMPLEMENTED = 'Abstract function not implemented!';

/**
 * Base of the nodes. What a subclass does not override throws. Through accept a node picks the
 * visit method of its own kind, so visitors need no switch over classes.
 */
export class QueryExpression {
  /**
   * Null until someone asks. Keeping the answer is sound because a node and its operands never
   * change.
   */
  private matchCompatible: boolean | null = null;

  accept(visitor: SearchQueryExpressionVisitor<any>): void {
    throw new Error(`${NOT_IMPLEMENTED}: ${visitor.constructor.name}`);
  }

  /** Whether one full-text query can find it. */
  isMatchCompatible(): boolean {
    // A false answer is kept as well, since ??= replaces just null and undefined. The condenser
    // asks again at each level it goes down, and without this it would search the same subtrees
    // over and over.
    return (this.matchCompatible ??= this.findMatchCompatible());
  }

  equals(other: QueryExpression): boolean {
    throw new Error(`${NOT_IMPLEMENTED}: ${describe(other)}`);
  }

  protected findMatchCompatible(): boolean {
    throw new Error(NOT_IMPLEMENTED);
  }
}

/** An operand is missing where nothing follows the operator, or nothing that could be found. */
export abstract class CompositeQueryExpression extends QueryExpression {
  constructor(
    readonly e1?: QueryExpression,
    readonly e2?: QueryExpression,
  ) {
    super();
  }

  override equals(other: QueryExpression): boolean {
    // The class is compared first, which is what allows e1 and e2 of the other node to be read.
    // Order counts: "a b" does not equal "b a".
    return isSameClass(this, other) && isSame(this.e1, other.e1) && isSame(this.e2, other.e2);
  }

  protected override findMatchCompatible(): boolean {
    // A missing operand yields undefined here, not true, so an unfinished operator is never match
    // compatible. One operand that needs a column is enough to make the whole node incompatible.
    return [this.e1, this.e2].every(operand => operand?.isMatchCompatible() === true);
  }
}

export class AndQueryExpression extends CompositeQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitAnd(this);
  }
}

export class OrQueryExpression extends CompositeQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitOr(this);
  }
}

/** What the first operand finds and the second does not. */
export class NotQueryExpression extends CompositeQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitNot(this);
  }
}

/** Words to be found in some part of the mail. */
export abstract class TermQueryExpression extends QueryExpression {
  constructor(readonly text: TextQueryExpression) {
    super();
  }

  override equals(other: QueryExpression): boolean {
    // The same word in another field is another search: from:ann does not equal to:ann.
    return isSameClass(this, other) && this.text.equals(other.text);
  }

  protected override findMatchCompatible(): boolean {
    // This holds whatever the words are, even for "&". Dropping such terms is the work of
    // searchablePart.
    return true;
  }
}

export class FromQueryExpression extends TermQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitFrom(this);
  }
}

export class ToQueryExpression extends TermQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitTo(this);
  }
}

export class SubjectQueryExpression extends TermQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitSubject(this);
  }
}

export class InQueryExpression extends TermQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitIn(this);
  }
}

/** Anywhere. */
export class GenericQueryExpression extends TermQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitGeneric(this);
  }
}

/**
 * The words inside a term or a date, not a condition of their own: the field they belong to is
 * known to the node that holds them.
 */
export class TextQueryExpression extends QueryExpression {
  constructor(readonly token: SearchQueryToken) {
    super();
  }

  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitText(this);
  }

  override equals(other: QueryExpression): boolean {
    return isSameClass(this, other) && this.token.equals(other.token);
  }

  protected override findMatchCompatible(): boolean {
    return true;
  }
}

/** What a column of the conversation tells, and the full-text table does not. */
abstract class ColumnQueryExpression extends QueryExpression {
  /**
   * A single node of this kind makes each composite above it incompatible, and so decides where
   * the condenser has to split the tree.
   */
  protected override findMatchCompatible(): boolean {
    return false;
  }
}

export class DateQueryExpression extends ColumnQueryExpression {
  /**
   * The text is taken as typed. Whether it can be read as a date is left to the visitor that uses
   * it.
   */
  constructor(
    readonly text: TextQueryExpression,
    readonly direction: 'before' | 'after' = 'before',
  ) {
    super();
  }

  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitDate(this);
  }

  override equals(other: QueryExpression): boolean {
    return (
      isSameClass(this, other) && this.direction === other.direction && this.text.equals(other.text)
    );
  }
}

abstract class StatusQueryExpression extends ColumnQueryExpression {
  /**
   * False is a condition too, not the lack of one: is:read is the unread node with false.
   */
  constructor(readonly status: boolean) {
    super();
  }

  override equals(other: QueryExpression): boolean {
    return isSameClass(this, other) && this.status === other.status;
  }
}

export class UnreadStatusQueryExpression extends StatusQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitUnread(this);
  }
}

export class StarredStatusQueryExpression extends StatusQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitStarred(this);
  }
}

export class HasAttachmentQueryExpression extends ColumnQueryExpression {
  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitHasAttachment(this);
  }

  override equals(other: QueryExpression): boolean {
    // There are no fields to compare, so the class says it all.
    return isSameClass(this, other);
  }
}

/** One query of the full-text table. The parser knows none: the local search puts it into the tree. */
export class MatchQueryExpression extends QueryExpression {
  /**
   * Takes text that is already in the syntax of the full-text table, with its words escaped, as
   * MatchQueryExpressionVisitor writes it.
   */
  constructor(readonly rawQuery: string) {
    super();
  }

  override accept(visitor: SearchQueryExpressionVisitor<any>): void {
    visitor.visitMatch(this);
  }

  /**
   * A composite that holds such a node fails when it is asked, so a tree cannot be condensed
   * twice. The public method is overridden, so the kept answer of the base class plays no part.
   */
  override isMatchCompatible(): never {
    throw new Error('Invalid node');
  }

  override equals(other: QueryExpression): boolean {
    // Compares the text and not the meaning: the same terms with other brackets count as
    // different.
    return isSameClass(this, other) && this.rawQuery === other.rawQuery;
  }
}

/**
 * Makes something out of a tree. A subclass overrides the visits of the nodes that it can handle, and
 * leaves what it has made of one in `result`.
 */
export class SearchQueryExpressionVisitor<Result> {
  /**
   * Shared by all nested visits of one visitor, so it holds a value just between the end of a
   * visit and the moment visitAndGetResult takes it.
   */
  protected result: Result | null = null;

  /**
   * Takes the result and empties the field, so that no visit can pass on the value of an earlier
   * one. A visit that calls this for its operands must therefore set its own result after the last
   * of those calls. If a visit sets nothing, the caller gets null in spite of the type.
   */
  visitAndGetResult(node: QueryExpression): Result {
    node.accept(this);
    const { result } = this;
    this.result = null;
    return result as Result;
  }

  /**
   * The visits of this class throw, so a kind of node that a subclass does not handle stops the
   * search instead of being passed over. The IMAP visitors refuse NOT in this way.
   */
  visitAnd(node: AndQueryExpression): void {
    refuse(node);
  }

  visitNot(node: NotQueryExpression): void {
    refuse(node);
  }

  visitOr(node: OrQueryExpression): void {
    refuse(node);
  }

  visitFrom(node: FromQueryExpression): void {
    refuse(node);
  }

  visitDate(node: DateQueryExpression): void {
    refuse(node);
  }

  visitTo(node: ToQueryExpression): void {
    refuse(node);
  }

  visitSubject(node: SubjectQueryExpression): void {
    refuse(node);
  }

  visitGeneric(node: GenericQueryExpression): void {
    refuse(node);
  }

  visitText(node: TextQueryExpression): void {
    refuse(node);
  }

  visitUnread(node: UnreadStatusQueryExpression): void {
    refuse(node);
  }

  visitStarred(node: StarredStatusQueryExpression): void {
    refuse(node);
  }

  visitMatch(node: MatchQueryExpression): void {
    refuse(node);
  }

  visitIn(node: InQueryExpression): void {
    refuse(node);
  }

  visitHasAttachment(node: HasAttachmentQueryExpression): void {
    refuse(node);
  }
}

/** For error messages. */
export const describe = (node: QueryExpression): string => node.constructor.name;

function refuse(node: QueryExpression): never {
  // Names the class of the node, as in "Abstract function not implemented!: NotQueryExpression".
  throw new Error(`${NOT_IMPLEMENTED}: ${describe(node)}`);
}

function isSameClass<Node extends QueryExpression>(
  one: Node,
  other: QueryExpression,
): other is Node {
  // Compares the exact class. With instanceof, a node would also equal one of a subclass.
  return one.constructor === other.constructor;
}

function isSame(one: QueryExpression | undefined, other: QueryExpression | undefined): boolean {
  // With one operand missing the comparison gives false, and with both missing true.
  return one && other ? one.equals(other) : one === other;
}
