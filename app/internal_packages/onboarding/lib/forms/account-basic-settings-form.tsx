/*
 * Asks for name, address and password, and finds the servers from the address when the form is
 * submitted. The functions attached to the component give its texts, judge the input and carry out
 * the submission. If both servers are known the account is connected at once; otherwise it is
 * handed on to the page for server settings. That page can also be opened by a link as soon as an
 * incoming server is known.
 */
import { pressable } from 'quenby-component-kit';
import {
  Account,
  HAS_HOSTED_SERVICE,
  RegExpUtils,
  expandAccountWithCommonSettings,
  localized,
  mxRecordsForDomain,
} from 'quenby-exports';
import { OnboardingActions } from '../onboarding-actions';
import { isOtherProvider, type SetupProvider } from '../setup-providers';
import { FormField } from './form-field';
import { isAtProton, throughBridge } from './proton-bridge';
import type { FormProps, Verdict } from './setup-form';

/** Comes along when an address is pasted: a name, a "mailto:", the end of a sentence. */
const MORE_THAN_ADDRESS = /[\s<>,;:"]|\.$/;

/** Asks for no more than everybody knows: the servers are looked up. */
export function AccountBasicSettingsForm(props: FormProps) {
  const { account, onFieldChange } = props;
  const { imap_host, imap_password } = account.settings;
  // Each change drops all settings but the password. The change is spread last, so one that brings
  // settings itself, such as a new password, replaces these.
  const fieldProps: FormProps = {
    ...props,
    // The servers were found for the address as it was, and tried with that password.
    onFieldChange: changes => onFieldChange({ settings: { imap_password }, ...changes }),
  };
  const showServers = () => {
    // The account is stored before the page changes, so that the server page has it from the
    // start.
    OnboardingActions.setAccount(account);
    OnboardingActions.moveToPage('account-settings-imap');
  };
  return (
    <div className="fields">
      <FormField {...fieldProps} field="name" title={localized('Name [person]')} />
      <FormField {...fieldProps} field="emailAddress" title={localized('Email')} />
      <FormField
        {...fieldProps}
        field="settings.imap_password"
        title={localized('Password')}
        type="password"
      />
      {imap_host && (
        <a className="way-to-servers" {...pressable(showServers)}>
          {localized('Sign in with a different username')}
        </a>
      )}
      {HAS_HOSTED_SERVICE && (
        <a
          className="way-to-kestova"
          {...pressable(() => OnboardingActions.moveToPage('kestova-sign-in'))}
        >
          {localized('Is this a Kestova mailbox? Sign in with Kestova instead')}
        </a>
      )}
    </div>
  );
}

AccountBasicSettingsForm.displayName = 'AccountBasicSettingsForm';

// With "imap" the servers may still have to be asked for, so the button does not promise a
// connection.
AccountBasicSettingsForm.submitLabel = ({ provider }: Account) =>
  provider === 'imap' ? localized('Continue') : localized('Connect Account');

AccountBasicSettingsForm.titleLabel = ({ title }: SetupProvider) => title;

AccountBasicSettingsForm.subtitleLabel = ({ note }: SetupProvider) => note;

// A form that is not filled in yet is no error: it gives populated: false and no message. The
// address is judged only when all three fields have something in them.
AccountBasicSettingsForm.validateAccount = (account: Account): Verdict => {
  const { name, emailAddress, settings } = account;
  if (!emailAddress || !settings.imap_password || !name) {
    return { errorMessage: null, errorFieldNames: [], populated: false };
  }
  if (!RegExpUtils.emailRegex().test(emailAddress) || MORE_THAN_ADDRESS.test(emailAddress)) {
    const errorMessage = localized('Please provide a valid email address.');
    return { errorMessage, errorFieldNames: ['email'], populated: true };
  }
  return { errorMessage: null, errorFieldNames: [], populated: true };
};

AccountBasicSettingsForm.submit = async (
  { name, emailAddress, provider, settings }: Account,
  connect: (account: Account) => Promise<void>,
) => {
  // All other settings of a known account are looked up anew: they may be why it fails.
  const { imap_password } = settings;
  // Built from four values only, so ids and old servers of the given account do not come along.
  const plain = new Account({ name, emailAddress, provider, settings: { imap_password } });
  const isReconnecting = Boolean(AppEnv.getWindowProps().existingAccountJSON);
  // The lookup is narrowed only for a new account when "other provider" was not chosen. Then the
  // mail hosts are not asked for either, and the bridge is never used.
  const kestovaOnly = !isReconnecting && !isOtherProvider();
  const found = await expandAccountWithCommonSettings(plain, { kestovaOnly });
  const mailHosts = kestovaOnly ? [] : await mxRecordsForDomain(emailAddress.split('@').at(-1)!);
  const account =
    !kestovaOnly && isAtProton(emailAddress, mailHosts) ? throughBridge(found) : found;
  // Stored before the connection is tried, so the servers that were found are kept even if connect
  // fails.
  OnboardingActions.setAccount(account);
  // One server is not enough: without the outgoing host the person goes to the server page, with
  // what was found already stored.
  if (account.settings.imap_host && account.settings.smtp_host) await connect(account);
  else OnboardingActions.moveToPage('account-settings-imap');
};
