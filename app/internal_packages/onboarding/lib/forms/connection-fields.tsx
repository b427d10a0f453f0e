import { localized, type MailProtocol, withColon } from 'quenby-exports';
import { valueOf } from './account-fields';
import { PortField } from './port-field';
import type { FormProps } from './setup-form';

/** At which port a server listens, and how the connection is kept from others. */
export function ConnectionFields(props: FormProps & { readonly protocol: MailProtocol }) {
  const { protocol, account, submitting, onFieldChange } = props;
  const securityField = `settings.${protocol}_security`;
  const insecureField = `settings.${protocol}_allow_insecure_ssl`;
  return (
    <div className="connection">
      <PortField {...props} />
      <div className="form-field">
        <label htmlFor={securityField}>{withColon(localized('Security'))}</label>
        <select
          id={securityField}
          value={valueOf(account, securityField)}
          disabled={submitting}
          onChange={event => onFieldChange({ [securityField]: event.target.value })}
        >
          <option>SSL / TLS</option>
          <option>STARTTLS</option>
          <option value="none">{localized('None [security]')}</option>
        </select>
      </div>
      <label className="insecure">
        <input
          id={insecureField}
          type="checkbox"
          checked={Boolean(account.settings[`${protocol}_allow_insecure_ssl`])}
          disabled={submitting}
          onChange={event => onFieldChange({ [insecureField]: event.target.checked })}
        />
        {localized('Allow insecure SSL')}
      </label>
    </div>
  );
}
