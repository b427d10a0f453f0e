import type { Attribute } from '../../app/src/flux/attributes/attribute';
import { AttributeBoolean } from '../../app/src/flux/attributes/attribute-boolean';
import { AttributeCollection } from '../../app/src/flux/attributes/attribute-collection';
import { AttributeDateTime } from '../../app/src/flux/attributes/attribute-date-time';
import { jsonText } from '../json-text';
import type { MetadataJSON, ModelJSON, ThreadJSON } from '../model-json';
import type { SqliteFile, Value } from './sqlite-file';
import { classOfTable } from './tables';

/** Objects that come by the hundred thousand. */
type MailTable = 'Thread' | 'Message';
type ReadValue = (json: ModelJSON) => Value;

interface Column {
  readonly name: string;
  readonly read: ReadValue;
}

/** A table that repeats a list of an object, one row for each item. */
interface ListTable {
  readonly remove: string;
  readonly insert: string;
  readonly rowsOf: (json: ModelJSON) => Value[][];
}

interface Plan {
  readonly insert: string;
  readonly columns: readonly Column[];
  readonly lists: readonly ListTable[];
}

/**
 * Stores the next state of a thread or message: the same as the client's own statements would make,
 * but only what has changed. To replace a row means to write all its indexes anew, at places all over
 * the file, and that is most of the work of reading a mailbox.
 */
export function writeRow(
  database: SqliteFile,
  table: MailTable,
  before: ModelJSON | undefined,
  after: ModelJSON,
): void {
  const { insert, columns, lists } = plans[table]();
  const data = jsonText(after);
  if (before) {
    const changed = columns.filter(({ read }) => read(before) !== read(after));
    const assignments = changed.map(({ name }) => `, \`${name}\` = ?`).join('');
    database.run(
      `UPDATE \`${table}\` SET \`data\` = ?${assignments} WHERE \`id\` = ?`,
      data,
      ...changed.map(({ read }) => read(after)),
      after.id,
    );
  } else {
    database.run(insert, after.id, data, ...columns.map(({ read }) => read(after)));
  }
  for (const list of lists) {
    const rows = list.rowsOf(after);
    const former = before ? list.rowsOf(before) : [];
    if (areSame(rows, former)) continue;
    if (former.length > 0) database.run(list.remove, after.id);
    for (const row of rows) database.run(list.insert, ...row);
  }
}

function areSame(rows: readonly Value[][], others: readonly Value[][]): boolean {
  return (
    rows.length === others.length &&
    rows.every((row, index) => row.every((value, column) => value === others[index][column]))
  );
}

const plans: Readonly<Record<MailTable, () => Plan>> = {
  Thread: once(() => planFor('Thread')),
  Message: once(() => planFor('Message')),
};

function planFor(table: MailTable): Plan {
  const klass = classOfTable(table);
  const attributes: Attribute[] = Object.values(klass.attributes);
  const columns = attributes
    .filter(attribute => attribute.needsColumn())
    .map(attribute => ({ name: attribute.tableColumn, read: readerOf(attribute) }));
  const lists = attributes.flatMap(attribute => {
    if (!(attribute instanceof AttributeCollection)) return [];
    if (!attribute.queryable || !attribute.hasJoinTable()) return [];
    const copies = attribute.joinQueryableBy
      .map(key => klass.attributes[key])
      .filter(copy => copy !== undefined) as Attribute[];
    const name = attribute.tableNameForJoinAgainst(klass);
    const readCopies = copies.map(readerOf);
    return {
      remove: `DELETE FROM \`${name}\` WHERE \`id\` = ?`,
      insert: insertInto(name, ['id', 'value', ...copies.map(copy => copy.tableColumn)]),
      rowsOf: (json: ModelJSON) =>
        itemsOf(json, attribute.modelKey).map(item => [
          json.id,
          item,
          ...readCopies.map(read => read(json)),
        ]),
    };
  });
  const names = columns.map(({ name }) => name);
  return { insert: insertInto(table, ['id', 'data', ...names]), columns, lists };
}

/** What the rows of a list name: the folders of a thread, the packages that keep something on it. */
function itemsOf(json: ModelJSON, modelKey: string): string[] {
  if (modelKey === 'categories') {
    const { folders, labels } = json as ThreadJSON;
    return [...folders, ...labels].map(({ id }) => id);
  }
  const { metadata } = json as unknown as { readonly metadata: readonly MetadataJSON[] };
  const hasValue = ({ value }: MetadataJSON) => value !== null && Object.keys(value).length > 0;
  return metadata.filter(hasValue).map(({ pluginId }) => pluginId);
}

function readerOf(attribute: Attribute): ReadValue {
  const { jsonKey } = attribute;
  const valueIn = (json: ModelJSON) => (json as unknown as Record<string, unknown>)[jsonKey];
  if (attribute instanceof AttributeBoolean) return json => (valueIn(json) ? 1 : 0);
  const isDate = attribute instanceof AttributeDateTime;
  return json => {
    const value = valueIn(json);
    if (typeof value === 'number') return isDate ? Math.round(value) : value;
    return value === null || value === undefined ? null : String(value);
  };
}

function insertInto(table: string, columns: readonly string[]): string {
  const names = columns.map(column => `\`${column}\``).join(', ');
  return `INSERT INTO \`${table}\` (${names}) VALUES (${columns.map(() => '?').join(', ')})`;
}

function once<T>(make: () => T): () => T {
  let made: T | undefined;
  return () => (made ??= make());
}
