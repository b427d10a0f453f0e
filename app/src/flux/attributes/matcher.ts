import type { QueryExpression } from '../../services/search/search-query-ast';
import {
  LocalSearchQueryBackend,
  type SearchConditionOptions,
} from '../../services/search/search-query-backend-local';
import { searchedText } from '../../utils/searched-text';
import type { Model, ModelClass } from '../models/model';
import type { Attribute } from './attribute';
import type { AttributeCollection } from './attribute-collection';
import { comparisons, idOf, type Comparator } from './comparisons';
import { quotedText, sqlValue } from './sql-values';

/** Parts of one statement need aliases of their own; it never holds this many matchers. */
const ALIAS_COUNT = 50;

/**
 * One condition of a query. It renders itself as SQL, and tests a model in memory, so that live
 * lists need not ask the database about every change.
 */
export class Matcher {
  static muid = 0;

  static Or: typeof OrCompositeMatcher;
  static And: typeof AndCompositeMatcher;
  static Not: typeof NotCompositeMatcher;
  static Search: typeof SearchMatcher;
  static StructuredSearch: typeof StructuredSearchMatcher;

  /** The number in the alias of its join. */
  readonly muid: number;

  constructor(
    readonly attr: Attribute | null,
    readonly comparator: Comparator | null,
    readonly val: unknown,
  ) {
    this.muid = Matcher.muid;
    Matcher.muid = (Matcher.muid + 1) % ALIAS_COUNT;
  }

  attribute(): Attribute | null {
    return this.attr;
  }

  value(): unknown {
    return this.val;
  }

  joinTableRef(): string {
    return `M${this.muid}`;
  }

  evaluate(model: Model): boolean {
    const { attr, comparator } = this;
    const compare = comparator && Object.hasOwn(comparisons, comparator) && comparisons[comparator];
    if (!attr || !compare) {
      throw new Error(
        `Matcher.evaulate() not sure how to evaluate ${attr?.modelKey} with comparator ${comparator}`,
      );
    }
    return compare(model[attr.modelKey as keyof Model], this.val);
  }

  joinSQL(klass: ModelClass): string | null {
    if (this.comparator !== 'contains' && this.comparator !== 'containsAny') return null;
    const joinTable = (this.attr as AttributeCollection).tableNameForJoinAgainst(klass);
    const alias = this.joinTableRef();
    return `INNER JOIN \`${joinTable}\` AS \`${alias}\` ON \`${alias}\`.\`id\` = \`${klass.name}\`.\`id\``;
  }

  whereSQL(klass: ModelClass): string {
    const name = this.attr!.tableColumn;
    const column = `\`${klass.name}\`.\`${name}\``;

    switch (this.comparator) {
      case '=':
        if (this.val === null) return `${column} IS NULL`;
        break;
      case '!=':
        if (this.val === null) return `${column} IS NOT NULL`;
        break;
      case 'startsWith': {
        const start = String(this.val)
          .replaceAll("'", "''")
          .replace(/[\\%_]/g, '\\$&');
        return `${column} LIKE '${start}%' ESCAPE '\\'`;
      }
      case 'like':
        return `${column} like ${quotedText(`%${this.val}%`)}`;
      case 'contains':
        return `\`${this.joinTableRef()}\`.\`value\` = ${quotedText(String(idOf(this.val)))}`;
      case 'containsAny':
        return `\`${this.joinTableRef()}\`.\`value\` IN ${sqlValue(this.val, name)}`;
    }
    return `${column} ${this.comparator} ${sqlValue(this.val, name)}`;
  }
}

/** Conditions joined to one. It needs at least one child: "()" is no SQL. */
abstract class CompositeMatcher extends Matcher {
  constructor(readonly children: readonly Matcher[]) {
    super(null, null, undefined);
  }

  override joinSQL(klass: ModelClass): string | null {
    const joins = this.children.map(child => child.joinSQL(klass)).filter(Boolean);
    return joins.length > 0 ? joins.join(' ') : null;
  }

  protected joinedWhereSQL(klass: ModelClass, word: 'AND' | 'OR'): string {
    return `(${this.children.map(child => child.whereSQL(klass)).join(` ${word} `)})`;
  }
}

export class OrCompositeMatcher extends CompositeMatcher {
  override evaluate(model: Model): boolean {
    return this.children.some(child => child.evaluate(model));
  }

  override whereSQL(klass: ModelClass): string {
    return this.joinedWhereSQL(klass, 'OR');
  }
}

export class AndCompositeMatcher extends CompositeMatcher {
  override evaluate(model: Model): boolean {
    return this.children.every(child => child.evaluate(model));
  }

  override whereSQL(klass: ModelClass): string {
    return this.joinedWhereSQL(klass, 'AND');
  }
}

export class NotCompositeMatcher extends AndCompositeMatcher {
  override evaluate(model: Model): boolean {
    return !super.evaluate(model);
  }

  override whereSQL(klass: ModelClass): string {
    return `NOT (${super.whereSQL(klass)})`;
  }
}

/** Finds a phrase, or the beginning of one, in the full-text table of a class. */
export class SearchMatcher extends Matcher {
  readonly searchQuery: string;

  constructor(searchQuery: string) {
    if (typeof searchQuery !== 'string' || searchQuery.length === 0) {
      throw new Error('You must pass a string with non-zero length to search.');
    }
    super(null, null, undefined);
    this.searchQuery = searchedText(searchQuery.trim().replace(/^['"]/, '').replace(/['"]$/, ''))
      .replaceAll("'", "''")
      .replaceAll('"', '""');
  }

  /** Only the database can tell: lists with a search in them ask it again instead. */
  override evaluate(): boolean {
    return true;
  }

  override joinSQL(): null {
    return null;
  }

  override whereSQL(klass: ModelClass): string {
    const table = `\`${klass.name}Search\``;
    // People are sorted by how often one writes to them, and the most wanted one may have been stored last.
    const limit = klass.name === 'Contact' ? '' : ' LIMIT 1000';
    return `\`${klass.name}\`.\`id\` IN (SELECT \`content_id\` FROM ${table} WHERE ${table} MATCH '"${this.searchQuery}"*'${limit})`;
  }
}

/** Finds what the search language of the search field describes. */
export class StructuredSearchMatcher extends Matcher {
  constructor(
    private readonly searchTree: QueryExpression,
    private readonly options: SearchConditionOptions = {},
  ) {
    super(null, null, undefined);
  }

  override evaluate(): boolean {
    return true;
  }

  override joinSQL(): null {
    return null;
  }

  override whereSQL(klass: ModelClass): string {
    return new LocalSearchQueryBackend(klass.name, this.options).compile(this.searchTree);
  }
}

Matcher.Or = OrCompositeMatcher;
Matcher.And = AndCompositeMatcher;
Matcher.Not = NotCompositeMatcher;
Matcher.Search = SearchMatcher;
Matcher.StructuredSearch = StructuredSearchMatcher;
