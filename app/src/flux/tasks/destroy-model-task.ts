import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  modelId: Attributes.String({ modelKey: 'modelId' }),
  /** Its class, such as "Event". */
  modelName: Attributes.String({ modelKey: 'modelName' }),
  /** The kind of collection that the server keeps it in, such as "/events". */
  endpoint: Attributes.String({ modelKey: 'endpoint' }),
};

export interface DestroyModelTask extends MembersOf<typeof attributes> {}

/** Deletes an object of any class. */
export class DestroyModelTask extends Task {
  static override attributes = attributes;
}
