import { localized } from 'quenby-exports';
import { HeaderIcon } from '../header-icon';
import { providerConfigFor } from '../setup-providers';

/** Seen while the account, which works, is being stored. */
export function AccountOnboardingSuccess() {
  const { displayNameShort, displayName } = providerConfigFor();
  return (
    <section className="page AccountOnboardingSuccess">
      <HeaderIcon />
      <h1>{localized('Successfully connected to %@!', displayNameShort || displayName)}</h1>
      <p className="message">{localized('Adding your account to Quenby…')}</p>
    </section>
  );
}
