import { useEffect, useState } from 'react';
import { Platform, localized, type Account, type MailProtocol } from 'quenby-exports';
import { ConnectionFields } from './connection-fields';
import { FormField } from './form-field';
import type { FieldChanges, FormProps, Verdict } from './setup-form';

/** The servers of an account, for those whose provider is not known. */
export function AccountIMAPSettingsForm(props: FormProps) {
  useEffect(() => Platform.ipcBridge.send('resize-window', { width: 900, height: 660 }), []);
  const changeIncoming = useIncomingChange(props);
  return (
    <div className="servers">
      <fieldset>
        <legend>{localized('Incoming Mail')} (IMAP):</legend>
        <ServerFields {...props} protocol="imap" onFieldChange={changeIncoming} />
        <FormField
          {...props}
          field="settings.container_folder"
          title={localized('Custom Container Folder')}
          optional
        />
      </fieldset>
      <fieldset>
        <legend>{localized('Outgoing Mail')} (SMTP):</legend>
        <ServerFields {...props} protocol="smtp" />
      </fieldset>
    </div>
  );
}

/** Most people have one password for both servers, and would leave the old one in the second field. */
function useIncomingChange({ account: { settings }, onFieldChange }: FormProps) {
  const { imap_password = '', smtp_password = '', smtp_username } = settings;
  const isShared = imap_password === smtp_password;
  // On a new computer, an account has none for either. A server without a username wants none.
  const [wasShared] = useState(isShared && Boolean(imap_password || smtp_username));
  return (changes: FieldChanges) => {
    const password = changes['settings.imap_password'];
    const isForBoth = wasShared && isShared && password !== undefined;
    onFieldChange(isForBoth ? { ...changes, 'settings.smtp_password': password } : changes);
  };
}

function ServerFields({ protocol, ...props }: FormProps & { readonly protocol: MailProtocol }) {
  // Some servers inside a company take mail from anyone there.
  const optional = protocol === 'smtp';
  return (
    <>
      <FormField {...props} field={`settings.${protocol}_host`} title={localized('Server')} />
      <ConnectionFields {...props} protocol={protocol} />
      <FormField
        {...props}
        field={`settings.${protocol}_username`}
        title={localized('Username')}
        optional={optional}
      />
      <FormField
        {...props}
        field={`settings.${protocol}_password`}
        title={localized('Password')}
        type="password"
        optional={optional}
      />
    </>
  );
}

AccountIMAPSettingsForm.displayName = 'AccountIMAPSettingsForm';

AccountIMAPSettingsForm.submitLabel = () => localized('Connect Account');

AccountIMAPSettingsForm.titleLabel = () => localized('Set up Account');

AccountIMAPSettingsForm.subtitleLabel = () =>
  localized('Complete the IMAP and SMTP settings below to connect your account.');

AccountIMAPSettingsForm.validateAccount = ({ settings }: Account): Verdict => {
  const verdict = { errorMessage: null as string | null, errorFieldNames: [] as string[] };
  if (!settings.imap_username || !settings.imap_password) return { ...verdict, populated: false };
  for (const protocol of ['imap', 'smtp'] as const) {
    if (!settings[`${protocol}_host`]) return { ...verdict, populated: false };
    if (!Number.isInteger(Number(settings[`${protocol}_port`]))) {
      verdict.errorMessage = localized('Please provide a valid port number.');
      verdict.errorFieldNames.push(`${protocol}_port`);
    }
  }
  return { ...verdict, populated: true };
};
