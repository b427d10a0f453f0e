import {
  isHeld,
  NOT_SCHEDULED,
  SEND_LATER,
  storedSchedule,
} from '../../app/src/flux/models/send-schedule';
import { fetchBodies } from '../bodies/fetch-bodies';
import { showDraft } from '../drafts/draft-row';
import { replacedCopies } from '../drafts/unseen-text';
import type { Engine } from '../engine';
import type { LocalMail } from '../local-mail';
import type { MailChange } from '../mail/mail-change';
import type { PlannedSending } from '../message';
import type { MetadataJSON } from '../model-json';
import { nameOfComputer } from './claims';

type Metadata = readonly Pick<MetadataJSON, 'pluginId' | 'v' | 'value'>[];

/** What the copy of a draft on the server has to say of its sending. */
export function plannedSendingOf(
  { metadata, state }: LocalMail,
  messageId: string,
): PlannedSending | undefined {
  const items = metadata.ofMessage(messageId);
  const version = items.find(({ pluginId }) => pluginId === SEND_LATER)?.v;
  if (version === undefined) return undefined;
  const device = storedSchedule(items)?.setBy ?? nameOfComputer(state);
  return { moment: momentForOthers(items), version, device };
}

/** Whether other devices would be wrong about the draft, going by what they knew before. */
export function isNewsForOthers(before: Metadata, after: Metadata): boolean {
  return momentForOthers(before) !== momentForOthers(after);
}

/** The seconds in which a message can be taken back are nobody else's business. */
function momentForOthers(items: Metadata): number | null {
  const schedule = storedSchedule(items);
  return (!isHeld(schedule) && schedule?.expiration) || null;
}

/** Whether another device has decided anew since the given version was decided here. */
export function isDecidedElsewhere(
  { state }: LocalMail,
  planned: PlannedSending | undefined,
  known: Pick<PlannedSending, 'moment' | 'version'>,
): planned is PlannedSending {
  return (
    planned !== undefined &&
    planned.device !== nameOfComputer(state) &&
    planned.version >= known.version &&
    planned.moment !== known.moment
  );
}

/** Keeps what another device has decided. It sends the draft, and this one only shows it. */
export function keepPlannedSending(
  change: MailChange,
  mail: LocalMail,
  messageId: string,
  planned: PlannedSending | undefined,
): void {
  if (!planned) return;
  const known = plannedSendingOf(mail, messageId);
  const { moment, version, device } = planned;
  const owner = { class: 'Message', owner: messageId } as const;
  if (device === nameOfComputer(mail.state)) {
    if (!moment || known?.moment) return;
    // Deleted here, or its moment passed in the trash, and taken out of there since: others must not believe that it
    // still leaves.
    if (!known) {
      const value = { ...NOT_SCHEDULED };
      mail.metadata.save(owner, { pluginId: SEND_LATER, v: version + 1, value });
    }
    mail.drafts.oweWord(messageId);
    return;
  }
  if (known && (known.version > version || known.moment === moment)) return;
  const value = moment ? { expiration: moment, setBy: device } : { ...NOT_SCHEDULED };
  mail.metadata.save(owner, { pluginId: SEND_LATER, v: version, value });
  const message = change.message(messageId);
  if (message) change.saveMessage({ ...message, metadata: mail.metadata.ofMessage(messageId) });
}

/**
 * Brings the draft to the server once more, at once: other devices go by what its copy there says of its sending.
 * A text that is not here has to come first.
 */
export function announceSending(change: MailChange, engine: Engine, messageId: string): void {
  const { drafts, places, sentMail, store } = engine;
  const draft = change.message(messageId);
  // While it leaves, it has nothing to say, and out of the trash it would come back.
  if (draft?.folder.role !== 'drafts' || sentMail.underWay.has(draft.hMsgId)) return;
  const { hMsgId } = draft;
  const savedAt = Date.now();
  const owed = drafts.get(hMsgId);
  if (owed) {
    // As if saved now: what is on its way to the server says what was decided before.
    drafts.save({ ...owed, savedAt });
  } else {
    if (!places.digestOf(messageId)) return;
    const body = store.body(messageId);
    if (body === undefined) return drafts.oweWord(messageId);
    const copies = replacedCopies(engine, messageId, hMsgId);
    const stored = { id: messageId, draft: { ...draft, body }, savedAt, copies };
    drafts.save(stored);
    showDraft(change, engine, stored);
  }
  drafts.bringAtOnce(hMsgId);
}

/** The same for a draft whose text was not here, or in which another program was writing. */
export async function announceLater(engine: Engine, messageId: string): Promise<void> {
  const { drafts, places, server, store } = engine;
  const isThere = () => store.message(messageId)?.folder.role === 'drafts';
  if (isThere() && store.body(messageId) === undefined) {
    const fetch = { engine, connection: server, urgency: 'task', isAsked: true } as const;
    await fetchBodies(fetch, places.of(messageId));
    if (isThere() && store.body(messageId) === undefined) {
      throw new Error('The text of a draft could not be fetched to say when it leaves');
    }
  }
  drafts.forgetWord(messageId);
  store.change('now', change => announceSending(change, engine, messageId));
}
