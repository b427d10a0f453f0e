import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  messageId: Attributes.String({ modelKey: 'messageId' }),
  /** The file that is to be written. */
  filepath: Attributes.String({ modelKey: 'filepath' }),
};

export interface GetMessageRFC2822Task extends MembersOf<typeof attributes> {}

/** Writes a message as the server has it to a file. It has failed when there is no file at the end. */
export class GetMessageRFC2822Task extends Task {
  static override attributes = attributes;
}
