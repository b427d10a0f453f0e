import { filesInUse } from '../../app/src/flux/models/utils/files-in-text';
import type { OpenFolder } from '../connection/open-folder';
import type { ClientDraft } from '../drafts/client-draft';
import { isSaidBy, type Text } from '../drafts/late-text';
import { ObjectIds } from '../ids';
import { readHeaders, readRawMessage } from '../message';
import type { ContactJSON } from '../model-json';

/** Texts come first in a message. What does not fit in counts as something that it does not say. */
const ENOUGH_FOR_TEXT = 1_000_000;

export type WrittenDraft = ClientDraft & { readonly body: string };

/** What a message says that another device has sent or thrown away. */
export interface SaidElsewhere extends Text {
  readonly recipients: readonly string[];
  readonly fileCount: number;
}

export async function readSaid(
  open: OpenFolder,
  uid: number | undefined,
): Promise<SaidElsewhere | undefined> {
  if (uid === undefined) return undefined;
  const owner = { ids: new ObjectIds(''), accountId: '', messageId: '' };
  for await (const { source, size } of open.sources([uid], ENOUGH_FOR_TEXT)) {
    const { header, structure, text } = await readRawMessage(source, owner);
    const { to, cc, bcc } = readHeaders(header, { time: 0, size });
    const { body, plaintext } = text;
    const recipients = addressesOf(to, cc, bcc);
    return { body, plaintext, recipients, fileCount: structure.files.length };
  }
  return undefined;
}

/** Whether nobody would miss a word, a file or a recipient of the draft. */
export function isAllSaidBy(said: SaidElsewhere, draft: WrittenDraft): boolean {
  return saysAllOf(said, asSaid(draft));
}

/** The same the other way round. */
export function isAllSaidIn(draft: WrittenDraft, said: SaidElsewhere): boolean {
  return saysAllOf(asSaid(draft), said);
}

function asSaid(draft: WrittenDraft): SaidElsewhere {
  const { to, cc, bcc } = draft;
  const fileCount = filesInUse(draft).length;
  return { ...draft, recipients: addressesOf(to, cc, bcc), fileCount };
}

export function saysAllOf(said: SaidElsewhere, other: SaidElsewhere): boolean {
  return (
    other.recipients.every(address => said.recipients.includes(address)) &&
    other.fileCount <= said.fileCount &&
    isSaidBy(said, other)
  );
}

/** In an order that does not depend on who has written them down. */
export function addressesOf(...lists: readonly (readonly ContactJSON[])[]): string[] {
  const addresses = lists.flat().map(({ email }) => email.trim().toLowerCase());
  return [...new Set(addresses)].filter(address => address !== '').sort();
}
