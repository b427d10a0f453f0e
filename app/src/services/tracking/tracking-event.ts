import type { Contact } from '../../flux/models/contact';

/** Somebody has opened a message or followed a link, as the hosted service noted it. */
export interface TrackingEvent {
  /** The address, where the service could tell. */
  readonly recipient?: string;
  /** Seconds since 1970. */
  readonly timestamp: number;
}

/** Who it was. Without an address it can only have been the one person who got the message. */
export function pluckByEmail(
  recipients: readonly Contact[],
  email: string | null | undefined,
): Contact | undefined {
  if (email) return recipients.find(recipient => recipient.email === email);
  return recipients.length === 1 ? recipients[0] : undefined;
}
