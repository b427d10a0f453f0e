import {
  AndQueryExpression,
  DateQueryExpression,
  FromQueryExpression,
  GenericQueryExpression,
  HasAttachmentQueryExpression,
  InQueryExpression,
  NotQueryExpression,
  OrQueryExpression,
  SearchQueryToken,
  StarredStatusQueryExpression,
  SubjectQueryExpression,
  TextQueryExpression,
  ToQueryExpression,
  UnreadStatusQueryExpression,
  type QueryExpression,
} from './search-query-ast';

/** Only these part words: a no-break space belongs to its word. */
const SEPARATORS = /[ \t\n]*/y;
const WORD = /[^ \t\n():]+/y;

/** What can follow a colon, by the word before it. */
export const TERMS: Readonly<Record<string, (text: TextQueryExpression) => QueryExpression>> = {
  FROM: text => new FromQueryExpression(text),
  TO: text => new ToQueryExpression(text),
  SUBJECT: text => new SubjectQueryExpression(text),
  IN: text => new InQueryExpression(text),
  BEFORE: text => new DateQueryExpression(text, 'before'),
  SINCE: text => new DateQueryExpression(text, 'after'),
  AFTER: text => new DateQueryExpression(text, 'after'),
};

export const FLAGS: Readonly<Record<string, Readonly<Record<string, () => QueryExpression>>>> = {
  IS: {
    READ: () => new UnreadStatusQueryExpression(false),
    UNREAD: () => new UnreadStatusQueryExpression(true),
    STARRED: () => new StarredStatusQueryExpression(true),
    UNSTARRED: () => new StarredStatusQueryExpression(false),
  },
  HAS: {
    ATTACHMENT: () => new HasAttachmentQueryExpression(),
    ATTACHMENTS: () => new HasAttachmentQueryExpression(),
  },
};

/**
 * Reads what people type into the search field, such as `from:ann (lunch OR dinner) since:"last week"`.
 * OR binds tighter than AND and NOT, and words side by side are joined by AND.
 */
export const SearchQueryParser = {
  /** Fails on a text that is no proper query. That can be plain words: "in" wants a colon. */
  parse(query: string): QueryExpression {
    return new QueryReader(query, { isLoose: false }).readAll();
  },

  /** Makes the best of such a text: "meet me in the park" are five words. */
  parseLoosely(query: string): QueryExpression {
    return new QueryReader(query, { isLoose: true }).readAll();
  },
};

class QueryReader {
  private readonly isLoose: boolean;
  private position = 0;

  constructor(
    private readonly text: string,
    { isLoose }: { readonly isLoose: boolean },
  ) {
    this.isLoose = isLoose;
  }

  /** A closing bracket that nobody opened ends an expression, and is a word of the next one. */
  readAll(): QueryExpression {
    const expressions: QueryExpression[] = [];
    for (let next = this.readAnd(); next; next = this.readAnd()) expressions.push(next);
    if (expressions.length === 0) throw new Error('Unable to parse query');
    return expressions.reduceRight((right, left) => new AndQueryExpression(left, right));
  }

  private readAnd(): QueryExpression | undefined {
    const left = this.readOr();
    const operator = this.peek();
    if (!left || operator === undefined || operator === 'OR' || operator === ')') return left;
    this.skip('AND');
    return this.skip('NOT')
      ? new NotQueryExpression(left, this.readAnd())
      : new AndQueryExpression(left, this.readAnd());
  }

  private readOr(): QueryExpression | undefined {
    const left = this.readTerm();
    return left && this.skip('OR') ? new OrQueryExpression(left, this.readOr()) : left;
  }

  private readTerm(): QueryExpression | undefined {
    const token = this.next();
    if (!token) return undefined;
    const keyword = token.s.toUpperCase();
    if (keyword === '(') {
      const group = this.readAnd();
      this.expect(')');
      return group;
    }
    if (this.isLoose && this.peek() !== ':') return anywhere(token);
    if (Object.hasOwn(TERMS, keyword)) {
      this.expect(':');
      return TERMS[keyword]!(this.readText());
    }
    const flag = Object.hasOwn(FLAGS, keyword) ? this.readFlag(FLAGS[keyword]!) : undefined;
    return flag ?? anywhere(token);
  }

  /** Nothing for a value that means nothing: then all of it are plain words. */
  private readFlag(flags: (typeof FLAGS)[string]): QueryExpression | undefined {
    const start = this.position;
    this.expect(':');
    const value = this.next()?.s.toUpperCase() ?? '';
    if (Object.hasOwn(flags, value)) return flags[value]!();
    this.position = start;
    return undefined;
  }

  private readText(): TextQueryExpression {
    const token = this.next();
    if (!token && !this.isLoose) throw new Error('Expected text but none available');
    return new TextQueryExpression(token ?? new SearchQueryToken(''));
  }

  private expect(wanted: string): void {
    const found = this.next();
    if (found?.s === wanted || (!found && this.isLoose)) return;
    throw new Error(`Expected '${wanted}', got ${found ? `'${found.s}'` : 'the end of the query'}`);
  }

  private skip(operator: string): boolean {
    if (this.peek() !== operator) return false;
    this.next();
    return true;
  }

  /** In capitals, as operators are compared. */
  private peek(): string | undefined {
    const start = this.position;
    const token = this.next();
    this.position = start;
    return token?.s.toUpperCase();
  }

  private next(): SearchQueryToken | undefined {
    this.take(SEPARATORS);
    const first = this.text[this.position];
    if (first === undefined) return undefined;
    if (first === '"') return this.nextQuoted();
    if ('():'.includes(first)) {
      this.position += 1;
      return new SearchQueryToken(first);
    }
    return new SearchQueryToken(this.take(WORD));
  }

  private nextQuoted(): SearchQueryToken {
    const start = this.position + 1;
    const end = this.text.indexOf('"', start);
    if (end === -1 && !this.isLoose) throw new Error('Expected string but ran out of input');
    this.position = end === -1 ? this.text.length : end + 1;
    return new SearchQueryToken(this.text.slice(start, end === -1 ? undefined : end));
  }

  private take(pattern: RegExp): string {
    pattern.lastIndex = this.position;
    const [found] = pattern.exec(this.text)!;
    this.position += found.length;
    return found;
  }
}

const anywhere = (token: SearchQueryToken) =>
  new GenericQueryExpression(new TextQueryExpression(token));
