import { Platform } from 'quenby-exports';

/** Also the name of this package. */
export const PLUGIN_ID = 'send-later';
export const PLUGIN_NAME = 'Send Later';

/** What a draft keeps about its sending. Each value takes the place of all of the former one. */
export interface SendLaterMetadata {
  /** When it leaves; none when nothing is planned. */
  readonly expiration?: Date | null;
  /** The person has sent it, and can still take it back. */
  readonly isUndoSend?: boolean;
  /** The way in which it is sent; the plain one, without this. */
  readonly actionKey?: string;
  /** The hosted service sends it. */
  readonly serverScheduled?: boolean;
  /** For the hosted service, which gives each recipient a text of their own. */
  readonly tracked?: object;
  /** The service could not send it, and why. */
  readonly sendFailed?: boolean;
  readonly error?: string;
}

/** Twice cannot be taken back: what the hosted service sends, no client may send. */
export function isServerScheduled(value: SendLaterMetadata | null | undefined): boolean {
  return Boolean(value?.serverScheduled);
}

/** A browser's page may be closed when the moment has come. */
export function usesServerScheduledSend(): boolean {
  return Platform.isBrowser();
}
