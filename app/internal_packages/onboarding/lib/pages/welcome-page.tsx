/*
 * Renders the first page with two ways on: the sign-in page of the hosted service, or the form for
 * another mail provider. Both are handed to OnboardingActions. The page has no state of its own
 * and just reads from OnboardingStore whether something stands in the way of passwords.
 */
import { pressable, useStores } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { OnboardingActions } from '../onboarding-actions';
import { OnboardingStore } from '../onboarding-store';

const BRAND = 'quenby://onboarding/assets/brand';

/** What a newcomer sees first, where there is a hosted service. */
export function WelcomePage() {
  // Read again when the store changes. A text here replaces the usual message and is announced as
  // an alert, but it disables neither way on, so the pages behind them must cope with the obstacle
  // themselves.
  const obstacle = useStores([OnboardingStore], () => OnboardingStore.passwordObstacle());
  return (
    <section className="page WelcomePage">
      <div className="brand">
        <img className="kestova-mark" src={`${BRAND}/kestova-mark.svg`} alt="" />
        <img src={`${BRAND}/kestova-wordmark-bone.svg`} alt="kestova" />
        <p>{localized('Your mail, your data, EU ground')}</p>
      </div>
      <div className="card">
        <h1>{localized('Welcome to Quenby')}</h1>
        {obstacle ? (
          <p className="message error" role="alert">
            {obstacle}
          </p>
        ) : (
          <p className="message">
            {localized('Sign in once with your Kestova account: all your mailboxes are added.')}
          </p>
        )}
        <button
          className="btn btn-large btn-emphasis"
          onClick={() => OnboardingActions.moveToPage('kestova-sign-in')}
        >
          {localized('Sign in with Kestova')}
        </button>
        <a
          className="other-way"
          {...pressable(() => OnboardingActions.chooseAccountProvider('other-imap'))}
        >
          {localized('Use another mail provider (IMAP)')}
        </a>
      </div>
      <p className="assurance">{localized('Encrypted connection · Mail kept on this computer')}</p>
    </section>
  );
}
