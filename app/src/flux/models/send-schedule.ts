import type { ModelWithMetadata } from './model-with-metadata';

/** Under which a draft keeps when it leaves by itself. */
export const SEND_LATER = 'send-later';

/** A message's text as one recipient would get it, made for an address that nobody has. */
export interface TrackedText {
  readonly template: string;
  /** Stands wherever the recipient's own address belongs, in Base64. */
  readonly placeholder: string;
  /** Of the draft's text without any marks. When that has changed since, the template is out of date. */
  readonly bodySha256: string;
}

/** What a draft keeps about its sending. Each value takes the place of all of the former one. */
interface ScheduleWith<Moment> {
  /** When it leaves; none when nothing is planned. */
  readonly expiration?: Moment | null;
  /** The person has sent it, and can take it back until then. Without a moment, they have. */
  readonly isUndoSend?: boolean;
  /** The way in which it is sent; the plain one, without this. */
  readonly actionKey?: string;
  /** The hosted service sends it, and no client may. */
  readonly serverScheduled?: boolean;
  /** Another device has set the moment, and sends it. This one shows it, and can set another. */
  readonly setBy?: string;
  /** Only on its way to the hosted service, which gives each recipient a text of their own. */
  readonly tracked?: TrackedText;
  /** The hosted service could not send it, and why. */
  readonly sendFailed?: boolean;
  readonly error?: string;
}

/** As drafts and tasks keep it: the moment is in seconds since 1970. */
export type StoredSchedule = ScheduleWith<number>;

/** As clients read it from a draft. */
export type SendSchedule = ScheduleWith<Date>;

type Schedule = StoredSchedule | SendSchedule | null | undefined;

export const NOT_SCHEDULED = { expiration: null } as const;
export const TAKEN_BACK = { ...NOT_SCHEDULED, isUndoSend: true } as const;

export function scheduleOf(draft: ModelWithMetadata): SendSchedule | null {
  return draft.metadataForPluginId<SendSchedule>(SEND_LATER);
}

/** The same from what engine and service know of a message. */
export function storedSchedule(
  metadata: readonly { readonly pluginId: string; readonly value: object | null }[],
): StoredSchedule | null {
  return metadata.find(({ pluginId }) => pluginId === SEND_LATER)?.value ?? null;
}

/** Whether the draft leaves by itself, at whatever moment. */
export function isScheduled(schedule: Schedule): boolean {
  return Boolean(schedule?.expiration);
}

/** Whether the person has sent it, and it has not left yet. */
export function isHeld(schedule: Schedule): boolean {
  return isScheduled(schedule) && Boolean(schedule!.isUndoSend);
}

/** Whether its moment has come. */
export function isDue(schedule: Schedule): boolean {
  const { expiration } = schedule ?? {};
  if (!expiration) return false;
  const moment = typeof expiration === 'number' ? expiration * 1000 : expiration.getTime();
  return moment <= Date.now();
}

/** Whether the person has sent it, and then decided against that. */
export function isTakenBack(schedule: Schedule): boolean {
  return !isScheduled(schedule) && Boolean(schedule?.isUndoSend);
}

/** What takes the place of a schedule that the person ends. */
export function ended(schedule: Schedule): typeof NOT_SCHEDULED | typeof TAKEN_BACK {
  // Else the windows would go on showing a message as sent that was taken back.
  return isHeld(schedule) ? TAKEN_BACK : NOT_SCHEDULED;
}
