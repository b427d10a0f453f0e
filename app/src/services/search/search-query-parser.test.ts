import { readFile } from 'node:fs/promises';
import { expect, it } from 'vitest';
import {
  MatchQueryExpression,
  SearchQueryExpressionVisitor,
  type CompositeQueryExpression,
  type DateQueryExpression,
  type QueryExpression,
  type StarredStatusQueryExpression,
  type TermQueryExpression,
  type TextQueryExpression,
  type UnreadStatusQueryExpression,
} from './search-query-ast';
import { FLAGS, SearchQueryParser, TERMS } from './search-query-parser';

/** Writes a tree as the table below does. */
class Written extends SearchQueryExpressionVisitor<string> {
  override visitAnd = (node: CompositeQueryExpression) => this.composite('And', node);
  override visitOr = (node: CompositeQueryExpression) => this.composite('Or', node);
  override visitNot = (node: CompositeQueryExpression) => this.composite('Not', node);
  override visitFrom = (node: TermQueryExpression) => this.term('From', node);
  override visitTo = (node: TermQueryExpression) => this.term('To', node);
  override visitSubject = (node: TermQueryExpression) => this.term('Subject', node);
  override visitIn = (node: TermQueryExpression) => this.term('In', node);
  override visitGeneric = ({ text }: TermQueryExpression) => void (this.result = text.token.s);
  override visitDate = (node: DateQueryExpression) => this.term(node.direction, node);
  override visitUnread = ({ status }: UnreadStatusQueryExpression) =>
    void (this.result = status ? 'Unread' : 'Read');
  override visitStarred = ({ status }: StarredStatusQueryExpression) =>
    void (this.result = status ? 'Starred' : 'Unstarred');
  override visitHasAttachment = () => void (this.result = 'Attachment');

  private composite(name: string, { e1, e2 }: CompositeQueryExpression) {
    const operands = [e1, e2].map(one => (one ? this.visitAndGetResult(one) : '-'));
    this.result = `${name}(${operands.join(', ')})`;
  }

  private term(name: string, { text }: { readonly text: TextQueryExpression }) {
    this.result = `${name}[${text.token.s}]`;
  }
}

const written = (tree: QueryExpression) => new Written().visitAndGetResult(tree);

it.each([
  ['a b OR c', 'And(a, Or(b, c))'],
  ['a OR b c', 'And(Or(a, b), c)'],
  ['a NOT b c', 'Not(a, And(b, c))'],
  ['a b NOT c', 'And(a, Not(b, c))'],
  ['x and not y', 'Not(x, y)'],
  ['(a b) OR c', 'Or(And(a, b), c)'],
  ['a OR b OR c', 'Or(a, Or(b, c))'],
  ['a ) b', 'And(a, And(), b))'],
  ['NOT a', 'And(NOT, a)'],
  ['a OR OR b', 'And(Or(a, OR), b)'],
  ['a AND AND b', 'And(a, And(AND, b))'],
  ['a OR', 'Or(a, -)'],
  ['a AND NOT', 'Not(a, -)'],
  ['a "or" b', 'Or(a, b)'], // quoted or not
  ['"(" a )', 'a'],
  ['fromage', 'fromage'],
  ['from:bob', 'From[bob]'],
  ['FROM : bob', 'From[bob]'],
  ['to:"a b"c', 'And(To[a b], c)'],
  ['from:(a OR b)', 'And(And(From[(], Or(a, b)), ))'],
  ['foo:bar', 'And(foo, And(:, bar))'],
  ['x"y ""', 'And(x"y, )'],
  ['a\tb\nc\rd\u00a0e', 'And(a, And(b, c\rd\u00a0e))'],
  ['is:read is:Unread', 'And(Read, Unread)'],
  ['is:starred is:unstarred', 'And(Starred, Unstarred)'],
  ['has:attachment has:attachments', 'And(Attachment, Attachment)'],
  ['is:important', 'And(is, And(:, important))'],
  ['has:', 'And(has, :)'],
  ['before:monday after:"last week"', 'And(before[monday], after[last week])'],
  ['since:2 days', 'And(after[2], days)'],
  ['subject:"term" NOT (in:trash OR in:spam)', 'Not(Subject[term], Or(In[trash], In[spam]))'],
])('reads %j', (query, tree) => {
  expect(written(SearchQueryParser.parse(query))).toBe(tree);
});

it.each([
  ['', 'Unable to parse query'],
  ['   ', 'Unable to parse query'],
  ['a "b', 'Expected string but ran out of input'],
  ['a "', 'Expected string but ran out of input'],
  ['from:', 'Expected text but none available'],
  ['meet me in the park', "Expected ':', got 'the'"],
  ['is there lunch', "Expected ':', got 'there'"],
  ['lunch from', "Expected ':'"],
  ['(a', "Expected ')'"],
  ['()', "Expected ')'"],
])('fails on %j', (query, message) => {
  expect(() => SearchQueryParser.parse(query)).toThrow(message);
});

it.each([
  ['flight to Paris', 'And(flight, And(to, Paris))'],
  ['is there lunch is:unread', 'And(is, And(there, And(lunch, Unread)))'],
  ['from:', 'From[]'],
  ['a "b c', 'And(a, b c)'],
  ['(a OR b', 'Or(a, b)'],
  ['a (', 'And(a, -)'],
])('makes the best of %j', (query, tree) => {
  expect(() => SearchQueryParser.parse(query)).toThrow();
  expect(written(SearchQueryParser.parseLoosely(query))).toBe(tree);
});

it.each([
  ['a OR from:b', 'a or (from : "b")', true],
  ['a OR b', 'a b', false],
  ['a OR', 'a OR b', false],
  ['a OR', 'a or', true],
  ['from:a', 'to:a', false],
  ['since:monday', 'after:monday', true],
  ['since:monday', 'before:monday', false],
  ['is:read', 'is:unread', false],
  ['has:attachment', 'has:attachments', true],
])('%j and %j mean the same: %s', (one, other, isSame) => {
  expect(SearchQueryParser.parse(one).equals(SearchQueryParser.parse(other))).toBe(isSame);
});

it('tells what a visitor cannot handle', () => {
  const visitor = new SearchQueryExpressionVisitor();
  expect(() => visitor.visitAndGetResult(SearchQueryParser.parse('in:a'))).toThrow(
    'Abstract function not implemented!: InQueryExpression',
  );
  expect(() => new MatchQueryExpression('').isMatchCompatible()).toThrow('Invalid node');
});

it('has its words explained to people', async () => {
  const page = await readFile('docs/help/search.md', 'utf8');
  const explained = page.match(/^\| `.*?(?= \|)/gm)!.flatMap(row => row.match(/\w+:\w+/g)!);
  const flags = Object.entries(FLAGS).flatMap(([word, values]) =>
    Object.keys(values).map(value => `${word}:${value}`),
  );
  const withoutTerm = (words: string) => words.replace(/^(?!IS:|HAS:)(\w+):.*/, '$1');
  expect(explained.map(words => withoutTerm(words.toUpperCase())).sort()).toEqual(
    [...Object.keys(TERMS), ...flags].sort(),
  );
});
