/*
 * Checks matchers and sort orders from two sides: the SQL they render for a class, and the answer
 * they give for an object in memory. The small model Letter supplies the table name and the
 * attributes for both. No database runs, so SQL is compared as text, down to its spaces.
 */
import { describe, expect, it } from 'vitest';
import type { MembersOf } from '../attributes/attribute';
import { Model } from '../models/model';
import { Attributes } from './attributes';
import { Matcher } from './matcher';

/**
 * The base attributes are spread in because the static table of Letter replaces that of Model
 * instead of adding to it.
 */
const attributes = {
  ...Model.attributes,
  subject: Attributes.String({ modelKey: 'subject', queryable: true }),
  size: Attributes.Number<number | null>({ modelKey: 'size', queryable: true }),
  unread: Attributes.Boolean({ modelKey: 'unread', queryable: true }),
  date: Attributes.DateTime<Date | null>({ modelKey: 'date', queryable: true }),
  labels: Attributes.Collection({ modelKey: 'labels', queryable: true, itemClass: Model }),
};
/**
 * Merges with the class of the same name, which gives Letter the typed members of the table
 * without fields in the class body.
 */
interface Letter extends MembersOf<typeof attributes> {}
class Letter extends Model {
  static override attributes = attributes;
}
const { subject, size, unread, date, labels } = attributes;

describe('SQL', () => {
  // The expected texts leave out the leading `Letter`, which the assertion adds. startsWith
  // escapes "%" and "_", while like would keep them as wildcards. The date shows the unit of the
  // column: 1500 ms / 1000 = 1.5 seconds.
  it.each([
    [subject.equal("O'Brien"), "`subject` = 'O''Brien'"],
    [subject.equal(null), '`subject` IS NULL'],
    [subject.not(null), '`subject` IS NOT NULL'],
    [subject.in(['a', 'b']), "`subject` in ('a','b')"],
    [subject.startsWith('50%_x'), "`subject` LIKE '50\\%\\_x%' ESCAPE '\\'"],
    [subject.like("it's"), "`subject` like '%it''s%'"],
    [size.gt(null), '`size` > null'],
    [unread.equal(true), '`unread` != 0'],
    [unread.equal(false), '`unread` = 0'],
    [date.lte(new Date(1500)), '`date` <= 1.5'],
  ])('%o', (matcher, sql) => {
    expect(matcher.whereSQL(Letter)).toBe(`\`Letter\`.${sql}`);
    // A condition on a column of the class's own table needs no join.
    expect(matcher.joinSQL(Letter)).toBeNull();
  });

  it('joins the table of a collection under an alias of its own', () => {
    const matcher = labels.containsAny(['a', 'b']);
    // The alias holds a running number that starts again after 49, so it is taken from the matcher
    // and not written out.
    const alias = `\`${matcher.joinTableRef()}\``;
    expect(matcher.joinSQL(Letter)).toBe(
      `INNER JOIN \`LetterModel\` AS ${alias} ON ${alias}.\`id\` = \`Letter\`.\`id\``,
    );
    expect(matcher.whereSQL(Letter)).toBe(`${alias}.\`value\` IN ('a','b')`);
    // The later matcher has the next number, so two conditions on one collection could stand in
    // the same statement.
    expect(labels.contains('a').joinTableRef()).not.toBe(matcher.joinTableRef());
  });

  it('cannot be broken out of by a value of any type', () => {
    // The text sits in both places because contains reads the id, while startsWith and equal turn
    // the object into text.
    const attack = { id: "' OR 1=1 --", toString: () => "' OR 1=1 --" };
    for (const matcher of [
      labels.contains(attack as never),
      subject.startsWith(attack as never),
      subject.equal(attack as never),
    ]) {
      // A doubled quote is a character within the literal and does not end it.
      expect(matcher.whereSQL(Letter)).toContain("'' OR 1=1 --");
    }
    expect(() => subject.in([1, 2] as never).whereSQL(Letter)).toThrow(
      'subject value 1 must be a string.',
    );
  });

  it('puts composites in parentheses', () => {
    const [a, b] = [subject.equal('a'), unread.equal(true)];
    const both = "`Letter`.`subject` = 'a' AND `Letter`.`unread` != 0";
    expect(new Matcher.And([a, b]).whereSQL(Letter)).toBe(`(${both})`);
    // "AND" occurs once in the text, so a single replacement gives the OR form.
    expect(new Matcher.Or([a, b]).whereSQL(Letter)).toBe(`(${both.replace('AND', 'OR')})`);
    // Not takes over the parentheses of And and adds its own, hence two pairs.
    expect(new Matcher.Not([a, b]).whereSQL(Letter)).toBe(`NOT ((${both}))`);
  });

  it('searches for the text as one phrase', () => {
    // The outer quotes are dropped, then the inner ones doubled: it's 5" tall becomes it''s 5""
    // tall. The star lets the last word be incomplete.
    expect(new Matcher.Search(`"it's 5" tall"`).whereSQL(Letter)).toBe(
      '`Letter`.`id` IN (SELECT `content_id` FROM `LetterSearch` WHERE `LetterSearch` ' +
        'MATCH \'"it\'\'s 5"" tall"*\' LIMIT 1000)',
    );
    expect(() => new Matcher.Search('')).toThrow(
      'You must pass a string with non-zero length to search.',
    );
  });

  it('sorts texts without regard to case', () => {
    expect(subject.descending().orderBySQL(Letter)).toBe('`Letter`.`subject` COLLATE NOCASE DESC');
    // The collation is empty for a number, which leaves two spaces before ASC.
    expect(size.ascending().orderBySQL(Letter)).toBe('`Letter`.`size`  ASC');
  });
});

describe('in memory', () => {
  const letter = new Letter({
    subject: '5',
    size: 5,
    date: new Date(1000),
    labels: [new Model({ id: 'a' })],
  });

  // With size 5, '=' accepts '5' but `in` does not, since it compares strictly. 5 > 4 holds and 5
  // < 5 does not, so And is false and Not is true. Search answers true for whatever object it
  // gets.
  it.each([
    [size.equal('5' as never), true],
    [size.in(['5', '6'] as never), false],
    [date.equal(new Date(1000)), false], // another date object
    [date.lte(new Date(1000)), true],
    [date.lt(new Date(1000)), false],
    [unread.equal(true), true], // absent
    [unread.equal(false), false],
    [labels.contains(new Model({ id: 'a' })), true],
    [labels.containsAny(['b', 'c']), false],
    [new Matcher.Not([size.gt(4), size.lt(5)]), true],
    [new Matcher.Search('anything'), true],
  ])('%o: %s', (matcher, result) => {
    expect(matcher.evaluate(letter)).toBe(result);
  });

  it('finds nothing in members that are absent', () => {
    // An empty search text would match any string, but an absent subject is no string and fails
    // the type test first.
    const empty = new Letter();
    const matchers = [subject.like(''), subject.startsWith(''), labels.contains('a')];
    expect(matchers.map(matcher => matcher.evaluate(empty))).toEqual([false, false, false]);
  });

  it('refuses a comparator it does not know', () => {
    expect(() => new Matcher(size, 'near' as never, 5).evaluate(letter)).toThrow(
      'Matcher.evaulate() not sure how to evaluate size with comparator near',
    );
  });
});
