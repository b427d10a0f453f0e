/*
 * Renders the page that confirms a connected account; it reads its data and changes nothing.
 */
import { HAS_HOSTED_SERVICE, localized } from 'quenby-exports';
import type { PageProps } from '../forms/create-page-for-form';
import { HeaderIcon } from '../header-icon';
import { providerConfigFor } from '../setup-providers';

/** Seen while the account, which works, is being stored. */
export function AccountOnboardingSuccess({ account }: PageProps) {
  const { displayNameShort, displayName } = providerConfigFor();
  const provider = displayNameShort || displayName;
  // With a hosted service the heading names the provider, by its short name unless that is empty;
  // without one it gives the address that was added.
  const name = HAS_HOSTED_SERVICE ? provider : account.emailAddress;
  return (
    <section className="page AccountOnboardingSuccess">
      <HeaderIcon />
      <h1>{localized('Successfully connected to %@!', name)}</h1>
      <p className="message">{localized('Adding your account to Quenby…')}</p>
    </section>
  );
}
