/**
 * When a draft leaves by itself, as its copy on the mail server tells it to all devices. Other programs drop the
 * header when they save a draft: a copy without it says nothing.
 */
export const PLANNED_SENDING_FIELD = 'X-Quenby-Send-Later';

export interface PlannedSending {
  /** Unix seconds; null when somebody has decided against it. */
  readonly moment: number | null;
  /** Each decision counts one more, so that an older one is known as such. */
  readonly version: number;
  /** Of the device that has decided, and sends. */
  readonly device: string;
}

const FIELD = /^(none|\d{1,12}) (\d{1,9}) ([0-9a-f]{8}) <(.+)>$/;

/** It names its draft: of two that were made of one, only one may leave by itself. */
export function plannedSendingField(
  { moment, version, device }: PlannedSending,
  headerMessageId: string,
): string {
  return `${moment ?? 'none'} ${version} ${device} <${headerMessageId}>`;
}

export function readPlannedSending(
  field: string,
  headerMessageId: string,
): PlannedSending | undefined {
  const match = FIELD.exec(field.replace(/\s+/g, ' ').trim());
  if (!match) return undefined;
  const [, moment, version, device, id] = match;
  if (id!.replace(/\s+/g, '') !== headerMessageId) return undefined;
  return {
    moment: moment === 'none' ? null : Number(moment),
    version: Number(version),
    device: device!,
  };
}
