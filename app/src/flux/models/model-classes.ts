import { DatabaseObjectRegistry } from '../../registries/database-object-registry';
import { Account } from './account';
import { Calendar } from './calendar';
import { Category } from './category';
import { Contact } from './contact';
import { ContactBook } from './contact-book';
import { ContactGroup } from './contact-group';
import { Event } from './event';
import { File } from './file';
import { Folder } from './folder';
import { Label } from './label';
import { Message } from './message';
import type { ModelClass } from './model';
import { ProviderSyncbackRequest } from './provider-syncback-request';
import { Thread } from './thread';
import { Todo } from './todo';

/** Every class of stored objects but the tasks, which belong to the windows. */
export const modelClasses: readonly ModelClass[] = [
  File,
  Event,
  Todo,
  Label,
  Folder,
  Thread,
  Account,
  Message,
  Contact,
  ContactBook,
  ContactGroup,
  Category,
  Calendar,
  ProviderSyncbackRequest,
];

/** For programs without the hub, which registers them in a window: the engine and tests. */
export function registerModelClasses(): void {
  for (const klass of modelClasses) DatabaseObjectRegistry.register(klass.name, () => klass);
}
