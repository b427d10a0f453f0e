import { localized } from '../../intl';
import { portalSecurityURL } from '../kestova-portal';

export type SignInFailure =
  /** The service wants the person to finish setting up their sign-in first. */
  | 'security-setup'
  | 'no-mail-access'
  | 'cancelled'
  /** What came back does not belong to a sign-in that was begun here. */
  | 'state'
  | 'exchange'
  | 'generic';

export class SignInError extends Error {
  constructor(
    readonly kind: SignInFailure,
    message: string,
  ) {
    super(message);
  }
}

export interface SignInErrorText {
  readonly message: string;
  readonly link?: { readonly href: string; readonly label: string };
}

/** For the person. */
export function describeSignInError(error: unknown): SignInErrorText {
  const { kind = 'generic', message = String(error) } = Object(error) as Partial<SignInError>;
  switch (kind) {
    case 'security-setup':
      return {
        message: localized(
          'Your Kestova account needs its sign-in security finished before you can use mail. Set it up in the portal, then sign in again.',
        ),
        link: { href: portalSecurityURL(), label: localized('Open your Kestova security page') },
      };
    case 'no-mail-access':
      return {
        message: localized(
          'This Kestova sign-in has no mailbox to open. Ask the owner of your Kestova account to give you one.',
        ),
      };
    case 'cancelled':
      return { message: localized('Sign-in was cancelled.') };
    case 'state':
      return {
        message: localized(
          'That sign-in link has expired or was opened in another tab. Please sign in again.',
        ),
      };
    default:
      return {
        message: message || localized('Kestova could not sign you in. Please try again.'),
      };
  }
}
