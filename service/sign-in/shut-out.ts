import type { Service } from '../service';

/**
 * Ends whatever somebody could come back with where the person is signed in: sessions, visits of the service's
 * pages, and codes with which a program is about to begin a session.
 *
 * @param computersToo also the passwords by which computers get the mail, which outlive a session
 */
export function shutOutEverywhere(
  { sessions, portal, codes, devicePasswords, gateway }: Service,
  personId: string,
  { computersToo }: { readonly computersToo: boolean },
): void {
  codes.endUnused(personId);
  portal.endAll(personId);
  sessions.endAll(personId);
  if (!computersToo) return;
  devicePasswords.revokeAll(personId);
  gateway.endRevoked();
}
