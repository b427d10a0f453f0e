/**
 * Changed objects as the statements that store them: the rows of their class's table and of its
 * side tables. The tables themselves are described in `database-schema`.
 */
import { DatabaseObjectRegistry } from '../../registries/database-object-registry';
import type { Attribute } from '../attributes/attribute';
import { AttributeBoolean } from '../attributes/attribute-boolean';
import { AttributeCollection } from '../attributes/attribute-collection';
import { AttributeDateTime } from '../attributes/attribute-date-time';
import { AttributeJoinedData } from '../attributes/attribute-joined-data';
import { AttributeNumber } from '../attributes/attribute-number';
import { idOf, itemsToFind } from '../attributes/comparisons';
import type { Delta } from './engine-protocol';
import type { Model, ModelClass } from './model';
import { convertToModel, type ModelJSON } from './utils/model-json';

/** Long, and of use only to those who hear of new mail. */
const ONLY_TOLD = ['headerFields'];

export type SqlValue = string | number | null;

export interface Statement {
  readonly sql: string;
  readonly values: readonly SqlValue[];
}

export interface StoredChange {
  readonly models: readonly Model[];
  /** Those with the same text stand next to each other, so that each needs preparing only once. */
  readonly statements: readonly Statement[];
}

/** A line of a class that is not registered stores nothing. */
export function statementsForDelta({ type, modelClass, modelJSONs }: Delta): StoredChange {
  if (!DatabaseObjectRegistry.isInRegistry(modelClass)) return { models: [], statements: [] };
  const klass = DatabaseObjectRegistry.get(modelClass);
  return type === 'unpersist'
    ? buildUnpersistStatements(klass, modelJSONs)
    : buildPersistStatements(klass, modelJSONs);
}

export function buildPersistStatements(
  klass: ModelClass,
  modelJSONs: readonly ModelJSON[],
): StoredChange {
  const attributes: Attribute[] = Object.values(klass.attributes);
  const objects = modelJSONs.map(json => withConcreteClass(json, klass));
  const models = objects.map(json => convertToModel(json));

  const columns = attributes.filter(attribute => attribute.needsColumn());
  const joined = attributes.filter(attribute => attribute instanceof AttributeJoinedData);
  const insertRow = insertSQL('INSERT OR REPLACE', klass.name, [
    'id',
    'data',
    ...columns.map(attribute => attribute.tableColumn),
  ]);
  const statements: Statement[] = models.map((model, i) => ({
    sql: insertRow,
    values: [
      model.id,
      JSON.stringify(withoutJoinedData(objects[i]!, joined)),
      ...columns.map(attribute => columnValue(attribute, model)),
    ],
  }));

  for (const attribute of attributes) {
    if (
      attribute instanceof AttributeCollection &&
      attribute.queryable &&
      attribute.hasJoinTable()
    ) {
      statements.push(...joinTableStatements(klass, attribute, models));
    }
    if (attribute instanceof AttributeJoinedData && attribute.modelTable) {
      const sql = insertSQL('INSERT OR REPLACE', attribute.modelTable, ['id', 'value']);
      for (const model of models) {
        // Without the value the stored one stays: most changes of a message come without its body.
        if (memberOf(model, attribute) === undefined) continue;
        statements.push({ sql, values: [model.id, columnValue(attribute, model)] });
      }
    }
  }
  return { models, statements };
}

export function buildUnpersistStatements(
  klass: ModelClass,
  modelJSONs: readonly ModelJSON[],
): StoredChange {
  const models = modelJSONs.map(json => convertToModel(withConcreteClass(json, klass)));
  const tables = [klass.name, ...sideTablesOf(klass)];
  const statements = tables.flatMap(table =>
    models.map(model => ({ sql: deleteSQL(table), values: [model.id] })),
  );
  return { models, statements };
}

/** A member as its column holds it, in the class's table and in join tables. */
export function columnValue(attribute: Attribute, model: Model): SqlValue {
  const value = memberOf(model, attribute);
  if (attribute instanceof AttributeBoolean) return value ? 1 : 0;
  if (value === null || value === undefined) return null;
  if (attribute instanceof AttributeDateTime && value instanceof Date) {
    return Math.round(value.getTime() / 1000);
  }
  if (attribute instanceof AttributeNumber || attribute instanceof AttributeDateTime) {
    return value as number;
  }
  return String(value);
}

function joinTableStatements(
  klass: ModelClass,
  attribute: AttributeCollection,
  models: readonly Model[],
): Statement[] {
  const table = attribute.tableNameForJoinAgainst(klass);
  const copied = attribute.joinQueryableBy
    .map(key => klass.attributes[key])
    .filter(copy => copy !== undefined && copy.columnSQL() !== null) as Attribute[];

  const removals = models.map(model => ({ sql: deleteSQL(table), values: [model.id] }));
  const insertRow = insertSQL('INSERT', table, [
    'id',
    'value',
    ...copied.map(copy => copy.tableColumn),
  ]);
  const additions = models.flatMap(model => {
    const copies = copied.map(copy => columnValue(copy, model));
    return itemsToFind(memberOf(model, attribute)).map(item => ({
      sql: insertRow,
      values: [model.id, String(idOf(item)), ...copies],
    }));
  });
  return [...removals, ...additions];
}

function sideTablesOf(klass: ModelClass): Set<string> {
  const tables = new Set<string>();
  for (const attribute of Object.values(klass.attributes)) {
    if (attribute instanceof AttributeCollection && attribute.hasJoinTable()) {
      tables.add(attribute.tableNameForJoinAgainst(klass));
    }
    if (attribute instanceof AttributeJoinedData && attribute.modelTable) {
      tables.add(attribute.modelTable);
    }
  }
  return tables;
}

/** The object with the name of its own class, when that is known here, else of its table's class. */
function withConcreteClass(json: ModelJSON, klass: ModelClass): ModelJSON {
  const isKnown = json.__cls && DatabaseObjectRegistry.isInRegistry(json.__cls);
  return isKnown ? json : { ...json, __cls: klass.name };
}

/** Long texts lie in their side table only: the row would go on showing an old one. */
function withoutJoinedData(json: ModelJSON, joined: readonly Attribute[]): ModelJSON {
  const jsonKeys = [...joined.map(attribute => attribute.jsonKey), ...ONLY_TOLD];
  if (!jsonKeys.some(key => key in json)) return json;
  return Object.fromEntries(Object.entries(json).filter(([key]) => !jsonKeys.includes(key)));
}

function memberOf(model: Model, attribute: Attribute): unknown {
  return model[attribute.modelKey as keyof Model];
}

function insertSQL(verb: string, table: string, columns: readonly string[]): string {
  const names = columns.map(column => `\`${column}\``).join(', ');
  return `${verb} INTO \`${table}\` (${names}) VALUES (${columns.map(() => '?').join(', ')})`;
}

function deleteSQL(table: string): string {
  return `DELETE FROM \`${table}\` WHERE \`id\` = ?`;
}
