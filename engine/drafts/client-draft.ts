import type { ContactJSON, FileJSON, MessageJSON } from '../model-json';

/** A draft as the client's tasks carry it. Where it lies is the engine's business. */
export interface ClientDraft extends Omit<MessageJSON, 'id' | 'threadId' | 'folder'> {
  readonly body?: string;
  /** The iCalendar text of a message that invites to an event, or answers. */
  readonly invitation?: string;
}

/** Keys that the client's class adds. Kept, "object" would turn a sent message back into a draft. */
const ADDED_KEYS = ['id', 'threadId', 'folder', 'object', 'file_ids', 'event_id'];

const PEOPLE = ['from', 'to', 'cc', 'bcc', 'replyTo'] as const;

export function readClientDraft(json: unknown): ClientDraft {
  const draft = json as Partial<ClientDraft> | undefined;
  if (!draft?.hMsgId) throw new Error('The draft has no Message-ID');
  // The file is looked for under this name. Browsers could have any other of the hosted service sent.
  const isNamedWell = ({ id }: FileJSON) => /^[\w-]+$/.test(id);
  if (!(draft.files ?? []).every(isNamedWell)) throw new Error('The draft has no such file');
  mustBeTexts([draft.body, draft.invitation]);
  const kept = Object.entries(draft).filter(([key]) => !ADDED_KEYS.includes(key));
  const people = Object.fromEntries(PEOPLE.map(key => [key, (draft[key] ?? []).map(contactOf)]));
  const defaults = { metadata: [], files: [], subject: '' };
  return { ...defaults, ...Object.fromEntries(kept), ...people } as unknown as ClientDraft;
}

/** The library that puts messages together takes anything else for the name of a file, whose content it sends. */
export function mustBeTexts(values: readonly unknown[]): void {
  const isText = (value: unknown) => typeof (value ?? '') === 'string';
  if (!values.every(isText)) throw new Error('The draft holds something other than text');
}

/** As in mail that was read from a server: the client's contacts carry more. */
function contactOf({ name, email }: Partial<ContactJSON>): ContactJSON {
  return { name: name ?? '', email: email ?? '', __cls: 'Contact' };
}
