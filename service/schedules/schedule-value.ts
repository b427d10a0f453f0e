import type { MessageJSON } from '../../engine/model-json';

/** Under which a draft says when it is to be sent. */
export const SEND_LATER = 'send-later';

/** The text as one recipient would get it, made for an address that nobody has. */
export interface TrackedCopy {
  readonly template: string;
  /** Stands wherever the recipient's own address belongs, in Base64. */
  readonly placeholder: string;
  /** Of the draft's text from which the template was made. */
  readonly bodySha256: string;
}

/** Seconds since 1970. Without `serverScheduled` the schedule belongs to a desktop. */
export interface ScheduleValue {
  readonly expiration?: number | null;
  readonly isUndoSend?: boolean;
  readonly actionKey?: string;
  readonly serverScheduled?: boolean;
  readonly tracked?: TrackedCopy;
}

/** The moment at which this service has to send the message; undefined when it has not. */
export function momentToSend({ metadata }: Pick<MessageJSON, 'metadata'>): number | undefined {
  const value = scheduleOf({ metadata });
  return (value?.serverScheduled && value.expiration) || undefined;
}

export function scheduleOf({
  metadata,
}: Pick<MessageJSON, 'metadata'>): ScheduleValue | null | undefined {
  return metadata.find(({ pluginId }) => pluginId === SEND_LATER)?.value;
}
