import { Platform, SendSchedules } from 'quenby-exports';

/** Also the name of this package. */
export const PLUGIN_ID = SendSchedules.SEND_LATER;
export const PLUGIN_NAME = 'Send Later';

/** Twice cannot be taken back: what the hosted service sends, no client may send. */
export function isServerScheduled(value: SendSchedules.SendSchedule | null | undefined): boolean {
  return Boolean(value?.serverScheduled);
}

/** A browser's page may be closed when the moment has come. */
export function usesServerScheduledSend(): boolean {
  return Platform.isBrowser();
}
