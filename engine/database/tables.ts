import { Attributes } from '../../app/src/flux/attributes/attributes';
import type { MembersOf } from '../../app/src/flux/attributes/attribute';
import { Model, type ModelClass } from '../../app/src/flux/models/model';
import {
  modelClasses as clientModelClasses,
  registerModelClasses,
} from '../../app/src/flux/models/model-classes';
import { DatabaseObjectRegistry } from '../../app/src/registries/database-object-registry';

const taskAttributes = {
  ...Model.attributes,
  status: Attributes.String({ modelKey: 'status', queryable: true }),
};

interface Task extends MembersOf<typeof taskAttributes> {}

/**
 * Tasks of every class share one table. The client's task classes belong to its windows; the engine
 * needs only what the table is made from.
 */
class Task extends Model {
  static override attributes = taskAttributes;
}

/** The client's tables that the engine writes, named like the classes whose objects they hold. */
export type TableName =
  | 'Thread'
  | 'Message'
  | 'Folder'
  | 'Label'
  | 'Contact'
  | 'ContactBook'
  | 'ContactGroup'
  | 'Calendar'
  | 'Event'
  | 'Todo'
  | 'Task';

/** Every class that has a table. */
export const modelClasses: readonly ModelClass[] = [...clientModelClasses, Task];

registerModelClasses();
DatabaseObjectRegistry.register('Task', () => Task);

/** A task's row must keep the name of its own class, which is dropped when it is unknown. */
export function registerTaskClass(name: string): void {
  if (!DatabaseObjectRegistry.isInRegistry(name)) DatabaseObjectRegistry.register(name, () => Task);
}

export function classOfTable(table: TableName): ModelClass {
  return DatabaseObjectRegistry.get(table);
}
