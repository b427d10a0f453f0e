/*
 * Translates a search for mail servers with two visitors over the same tree. One finds the folders
 * in which the search can succeed, and the other writes the criteria for a single folder. The
 * criteria depend on the folder, since a condition on the folder becomes "ALL" or "!ALL" by
 * comparing names, so a tree has to be compiled anew for each one. Both visitors throw on NOT and
 * on dates.
 */
import type { Category } from '../../flux/models/category';
import {
  AndQueryExpression,
  SearchQueryExpressionVisitor,
  describe,
  type CompositeQueryExpression,
  type DateQueryExpression,
  type OrQueryExpression,
  type QueryExpression,
  type StarredStatusQueryExpression,
  type TermQueryExpression,
  type UnreadStatusQueryExpression,
} from './search-query-ast';

/** A search key of the protocol with its arguments. "!ALL" finds nothing: another folder is meant. */
export type IMAPCriterion =
  | 'ALL'
  | '!ALL'
  | 'SEEN'
  | 'UNSEEN'
  | 'FLAGGED'
  | 'UNFLAGGED'
  | readonly ['FROM' | 'TO' | 'SUBJECT' | 'TEXT', text: string]
  | readonly ['HEADER', field: string, value: string]
  | readonly ['OR', IMAPCriterion | IMAPCriteria, IMAPCriterion | IMAPCriteria];

/** All of them must hold. */
export type IMAPCriteria = readonly IMAPCriterion[];

const ALL_FOLDERS = 'all';

/**
 * A folder that is itself called "all" causes no confusion, because names come in a list and this
 * mark is a bare string.
 */
type FolderNames = typeof ALL_FOLDERS | readonly string[];

/** Turns a parsed search into what a mail server is asked, folder by folder. */
export class IMAPSearchQueryBackend {
  static ALL_FOLDERS(): typeof ALL_FOLDERS {
    return ALL_FOLDERS;
  }

  static compile(tree: QueryExpression, folder: Pick<Category, 'name'>): IMAPCriteria {
    return new IMAPSearchQueryExpressionVisitor(folder.name).criteriaOf(tree);
  }

  /** Where the search can find anything. None when it asks for two folders at once. */
  static folderNamesForQuery(tree: QueryExpression): FolderNames {
    return new IMAPSearchQueryFolderFinderVisitor().visitAndGetResult(tree);
  }

  compile(tree: QueryExpression, folder: Pick<Category, 'name'>): IMAPCriteria {
    return IMAPSearchQueryBackend.compile(tree, folder);
  }
}

class IMAPSearchQueryExpressionVisitor extends SearchQueryExpressionVisitor<
  IMAPCriterion | IMAPCriteria
> {
  constructor(private readonly folderName: string) {
    super();
  }

  /**
   * Gives a list of criteria in any case. A single criterion is wrapped: from:bob becomes
   * [['FROM', 'bob']], as ['FROM', 'bob'] by itself would read as two criteria.
   */
  criteriaOf(node: QueryExpression): IMAPCriteria {
    const result = this.visitAndGetResult(node);
    // Only these give a group. Both are lists, and nothing in them tells which.
    return node instanceof AndQueryExpression
      ? (result as IMAPCriteria)
      : [result as IMAPCriterion];
  }

  override visitAnd(node: AndQueryExpression): void {
    // An AND within an AND is flattened, since a list already means that all must hold: "a (b c)"
    // gives three criteria side by side.
    this.result = operandsOf(node).flatMap(operand => this.criteriaOf(operand));
  }

  override visitOr(node: OrQueryExpression): void {
    // OR takes exactly two arguments, so an operand that is an AND stays together as one list: "(a
    // b) OR c" gives 'OR', the list of a and b, then c.
    const [left, right] = operandsOf(node).map(operand => this.visitAndGetResult(operand));
    // With one operand there is nothing to choose between and it stands alone. With none, nothing
    // is restricted.
    this.result = left && right ? ['OR', left, right] : (left ?? 'ALL');
  }

  override visitFrom({ text }: TermQueryExpression): void {
    this.result = ['FROM', text.token.s];
  }

  override visitTo({ text }: TermQueryExpression): void {
    this.result = ['TO', text.token.s];
  }

  override visitSubject({ text }: TermQueryExpression): void {
    this.result = ['SUBJECT', text.token.s];
  }

  override visitGeneric({ text }: TermQueryExpression): void {
    this.result = ['TEXT', text.token.s];
  }

  override visitUnread({ status }: UnreadStatusQueryExpression): void {
    this.result = status ? 'UNSEEN' : 'SEEN';
  }

  override visitStarred({ status }: StarredStatusQueryExpression): void {
    this.result = status ? 'FLAGGED' : 'UNFLAGGED';
  }

  /**
   * Judges by the Content-Type header of the message. HEADER looks for a part of the value, so
   * parameters behind the type do no harm.
   */
  override visitHasAttachment(): void {
    this.result = [
      'OR',
      ['HEADER', 'Content-Type', 'multipart/mixed'],
      ['HEADER', 'Content-Type', 'multipart/related'],
    ];
  }

  override visitIn({ text }: TermQueryExpression): void {
    // The names must agree to the letter, capitals included.
    this.result = text.token.s === this.folderName ? 'ALL' : '!ALL';
  }

  /**
   * There is no criterion for dates, so compiling stops here rather than dropping the condition
   * and finding too much.
   */
  override visitDate(node: DateQueryExpression): void {
    throw new Error(`Function not implemented!: ${describe(node)}`);
  }
}

/**
 * Follows just the conditions on folders. Other terms can hold in any folder, but their visits
 * must still set a result, or the operators would be handed null.
 */
class IMAPSearchQueryFolderFinderVisitor extends SearchQueryExpressionVisitor<FolderNames> {
  override visitAnd(node: AndQueryExpression): void {
    // Starts from all folders, which restrict nothing: "in:a foo" goes from 'all' to ['a'] and
    // stays there.
    this.result = operandsOf(node)
      .map(operand => this.visitAndGetResult(operand))
      .reduce(inBoth, ALL_FOLDERS);
  }

  override visitOr(node: OrQueryExpression): void {
    // Starts from no folder, which adds nothing. "in:a OR foo" goes from [] to ['a'] and then to
    // 'all', because foo may be anywhere.
    this.result = operandsOf(node)
      .map(operand => this.visitAndGetResult(operand))
      .reduce(inEither, []);
  }

  override visitIn({ text }: TermQueryExpression): void {
    // The name is taken as typed, without asking whether there is such a folder.
    this.result = [text.token.s];
  }

  override visitFrom(): void {
    this.result = ALL_FOLDERS;
  }

  override visitTo(): void {
    this.result = ALL_FOLDERS;
  }

  override visitSubject(): void {
    this.result = ALL_FOLDERS;
  }

  override visitGeneric(): void {
    this.result = ALL_FOLDERS;
  }

  override visitUnread(): void {
    this.result = ALL_FOLDERS;
  }

  override visitStarred(): void {
    this.result = ALL_FOLDERS;
  }

  override visitHasAttachment(): void {
    this.result = ALL_FOLDERS;
  }
}

/** An operator at the end of a search has nothing behind it yet. */
const operandsOf = ({ e1, e2 }: CompositeQueryExpression): QueryExpression[] =>
  [e1, e2].filter(operand => operand !== undefined);

/**
 * All folders on one side leave the other side as it is. Otherwise the names common to both
 * remain, in the order of the left: ['a'] and ['b'] give an empty list.
 */
function inBoth(left: FolderNames, right: FolderNames): FolderNames {
  if (left === ALL_FOLDERS) return right;
  if (right === ALL_FOLDERS) return left;
  return [...new Set(left)].filter(name => right.includes(name));
}

/**
 * All folders on either side win. Otherwise each name is kept once, where it first stood: ['a']
 * and ['b', 'a'] give ['a', 'b'].
 */
function inEither(left: FolderNames, right: FolderNames): FolderNames {
  if (left === ALL_FOLDERS || right === ALL_FOLDERS) return ALL_FOLDERS;
  return [...new Set([...left, ...right])];
}
