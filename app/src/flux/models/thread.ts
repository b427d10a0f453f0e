import { hub } from '../../global/hub';
import { systemLanguage } from '../../platform/system-language';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { SortOrder } from '../attributes/sort-order';
import { Category } from './category';
import { Contact } from './contact';
import { Folder } from './folder';
import { Label } from './label';
import { Message } from './message';
import { ModelWithMetadata } from './model-with-metadata';

/** The join table holds a row for each category of a thread, with what lists ask and sort by. */
const categoryJoin = {
  joinOnField: 'id',
  joinQueryableBy: [
    'inAllMail',
    'lastMessageReceivedTimestamp',
    'lastMessageSentTimestamp',
    'unread',
  ],
};

const attributes = {
  ...ModelWithMetadata.attributes,
  version: Attributes.Number({ modelKey: 'version', jsonKey: 'v', queryable: true }),
  snippet: Attributes.String({ modelKey: 'snippet' }),
  subject: Attributes.String({ modelKey: 'subject', queryable: true }),
  unread: Attributes.Boolean({ modelKey: 'unread', queryable: true }),
  starred: Attributes.Boolean({ modelKey: 'starred', queryable: true }),
  categories: Attributes.Collection({
    modelKey: 'categories',
    queryable: true,
    itemClass: Category,
    ...categoryJoin,
  }),
  folders: Attributes.Collection({ modelKey: 'folders', itemClass: Folder }),
  labels: Attributes.Collection({ modelKey: 'labels', itemClass: Label, ...categoryJoin }),
  participants: Attributes.Collection({ modelKey: 'participants', itemClass: Contact }),
  attachmentCount: Attributes.Number({ modelKey: 'attachmentCount' }),
  firstMessageTimestamp: Attributes.DateTime({
    modelKey: 'firstMessageTimestamp',
    jsonKey: 'fmt',
    queryable: true,
  }),
  lastMessageReceivedTimestamp: Attributes.DateTime({
    modelKey: 'lastMessageReceivedTimestamp',
    jsonKey: 'lmrt',
    queryable: true,
  }),
  lastMessageSentTimestamp: Attributes.DateTime({
    modelKey: 'lastMessageSentTimestamp',
    jsonKey: 'lmst',
    queryable: true,
  }),
  /** Some of it lies outside spam and trash. */
  inAllMail: Attributes.Boolean({ modelKey: 'inAllMail', queryable: true }),
};

export interface Thread extends Omit<MembersOf<typeof attributes>, 'categories'> {}

/** A conversation. */
export class Thread extends ModelWithMetadata {
  static override attributes = attributes;

  static override naturalSortOrder(): SortOrder {
    return attributes.lastMessageReceivedTimestamp.descending();
  }

  /** Always the folders and the labels: what JSON says about categories is not kept. */
  get categories(): Category[] {
    return [...(this.folders ?? []), ...(this.labels ?? [])];
  }

  set categories(_ignored: unknown) {}

  override fromJSON(json: object): this {
    super.fromJSON(json);
    for (const participant of this.participants ?? []) participant.accountId = this.accountId;
    return this;
  }

  /** The messages with their bodies, oldest first. */
  async messages({ includeHidden = false } = {}): Promise<Message[]> {
    const messages = await hub()
      .DatabaseStore.findAll(Message, [Message.attributes.threadId.equal(this.id)])
      .include(Message.attributes.body);
    return includeHidden ? messages : messages.filter(message => !message.isHidden());
  }

  /** For the thread's row: "important" first, then the standard ones, then the user's by name. */
  sortedCategories(): Category[] {
    const { categories } = this;
    const important = categories.find(category => category.role === 'important');
    const others = categories.filter(category => category.role !== 'important');
    const standard = others.filter(category => category.isStandardCategory());
    const named = others
      .filter(category => !category.isStandardCategory())
      .sort((a, b) => a.displayName.localeCompare(b.displayName, systemLanguage));
    return [
      ...(important ? [important] : []),
      ...standard.filter(category => !category.isHiddenCategory()),
      ...named,
    ];
  }

  /** A link that finds the thread again on any computer that has the mail: ids differ there. */
  getMailboxPermalink(): string {
    const date = Math.floor(this.firstMessageTimestamp.getTime() / 1000);
    return `quenby://thread?subject=${encodeURIComponent(this.subject)}&date=${date}`;
  }
}
