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

const TEXTS: Partial<Record<SignInFailure, string>> = {
  'security-setup':
    'Your Kestova account needs its sign-in security finished before you can use mail. Set it up in the portal, then sign in again.',
  'no-mail-access':
    'This Kestova sign-in has no mailbox to open. Ask the owner of your Kestova account to give you one.',
  cancelled: 'Sign-in was cancelled.',
  state: 'That sign-in link has expired or was opened in another tab. Please sign in again.',
};

/** For the person. In English: the sign-in comes before the interface's language. */
export function describeSignInError(error: unknown): SignInErrorText {
  const { kind, message = String(error) } = Object(error) as Partial<SignInError>;
  const text = TEXTS[kind ?? 'generic'];
  if (kind === 'security-setup') {
    const link = { href: portalSecurityURL(), label: 'Open your Kestova security page' };
    return { message: text!, link };
  }
  return { message: text ?? (message || 'Kestova could not sign you in. Please try again.') };
}
