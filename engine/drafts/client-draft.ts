import type { MessageJSON } from '../model-json';

/** A draft as the client's tasks carry it. Where it lies is the engine's business. */
export interface ClientDraft extends Omit<MessageJSON, 'id' | 'threadId' | 'folder'> {
  readonly body?: string;
}

/** Keys that the client's class adds. Kept, "object" would turn a sent message back into a draft. */
const ADDED_KEYS = ['id', 'threadId', 'folder', 'object', 'file_ids', 'event_id'];

export function readClientDraft(json: unknown): ClientDraft {
  const draft = json as Partial<ClientDraft> | undefined;
  if (!draft?.hMsgId) throw new Error('The draft has no Message-ID');
  const kept = Object.entries(draft).filter(([key]) => !ADDED_KEYS.includes(key));
  const lists = { metadata: [], to: [], cc: [], bcc: [], from: [], replyTo: [], files: [] };
  return { ...lists, subject: '', ...Object.fromEntries(kept) } as unknown as ClientDraft;
}
