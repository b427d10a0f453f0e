import type { DevicePassword } from '../gateway/device-passwords';
import type { Exchange } from '../http/exchange';
import type { Session } from '../people/sessions';
import type { Service } from '../service';
import type { SignedIn } from './portal-visits';

/** A browser or a computer that reads the person's mail. */
export interface SignedInPlace {
  readonly id: string;
  /** undefined once the computer was signed out. It keeps its mail. */
  readonly session?: Session | undefined;
  /** By which a computer gets the mail, the one that was used last at first. */
  readonly passwords: readonly DevicePassword[];
}

export function placesOf(
  { sessions, devicePasswords }: Service,
  personId: string,
): readonly SignedInPlace[] {
  const places = new Map<string, SignedInPlace & { passwords: DevicePassword[] }>();
  for (const session of sessions.ofPerson(personId)) {
    places.set(session.id, { id: session.id, session, passwords: [] });
  }
  for (const password of devicePasswords.ofPerson(personId)) {
    const id = password.sessionId ?? password.id;
    const place = places.get(id) ?? { id, passwords: [] };
    places.set(id, place);
    place.passwords.push(password);
  }
  return [...places.values()];
}

/**
 * Nobody comes back from there without the person's password. Their visits of these pages end as well, all but
 * this one: one click on "Continue" would otherwise open the mail again.
 */
export function shutOut(
  { service, request }: Exchange,
  { personId }: SignedIn,
  { session, passwords }: SignedInPlace,
): void {
  const { sessions, devicePasswords, codes, portal, gateway } = service;
  for (const { id } of passwords) devicePasswords.revoke(id);
  // Any of the person's computers can be the one that had signed out, and would get itself another password.
  const ended = session
    ? [session]
    : sessions.ofPerson(personId).filter(({ client }) => client === 'desktop');
  for (const { id } of ended) sessions.end(id);
  codes.endUnused(personId);
  portal.endOthers(personId, request);
  gateway.endRevoked();
}
