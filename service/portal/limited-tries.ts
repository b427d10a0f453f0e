import type { Exchange } from '../http/exchange';
import { networkAddress } from '../http/network-address';
import { NotAccepted } from '../not-accepted';
import { WrongPasswords } from '../people/wrong-passwords';

const wrongPasswords = new WrongPasswords(10, 15);

/**
 * Tries a password for somebody or something, unless too many were wrong.
 * @param attempt gives undefined when the password is not right
 */
export async function tryPassword<Result>(
  { request }: Exchange,
  subject: string,
  attempt: () => Promise<Result | undefined>,
): Promise<Result | undefined> {
  const key = `${subject.trim().toLowerCase()} ${networkAddress(request)}`;
  if (wrongPasswords.areTooMany(key)) {
    throw new NotAccepted('Too many wrong passwords. Please try again in 15 minutes.');
  }
  // Before it is known to be one: tries made at the same time count too.
  wrongPasswords.note(key);
  const result = await attempt();
  if (result !== undefined) wrongPasswords.forget(key);
  return result;
}
