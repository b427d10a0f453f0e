import { useState } from 'react';
import { StandardPorts, localized, type MailProtocol, withColon } from 'quenby-exports';
import type { FormProps } from './setup-form';

/** A choice of the usual ports, with a field for any other. The security follows what is chosen. */
export function PortField(props: FormProps & { readonly protocol: MailProtocol }) {
  const { protocol, account, submitting, onFieldChange } = props;
  /** What stands in the field while somebody types: "25" may become "2525", or no number at all. */
  const [typed, setTyped] = useState<string | null>(null);
  const field = `settings.${protocol}_port`;
  const port = account.settings[`${protocol}_port`];
  const isNumber = !Number.isNaN(Number(port));
  const ports = StandardPorts.standardPorts(protocol);
  const isStandard = typed === null && ports.includes(port as number);

  const choose = (chosen: number) => {
    const security = StandardPorts.securityOfPort(protocol, chosen);
    onFieldChange({
      [field]: chosen,
      ...(security && { [`settings.${protocol}_security`]: security }),
    });
  };
  return (
    <div className="form-field">
      <label htmlFor={field}>{withColon(localized('Port'))}</label>
      <div className="port">
        <select
          id={field}
          value={isStandard ? port : 'custom'}
          disabled={submitting}
          onChange={({ target }) => {
            const isCustom = target.value === 'custom';
            setTyped(isCustom ? '0' : null);
            choose(isCustom ? 0 : Number(target.value));
          }}
        >
          {ports.map(standard => (
            <option key={standard}>{standard}</option>
          ))}
          <option value="custom">{localized('Custom')}</option>
        </select>
        {!isStandard && (
          <input
            aria-label={localized('Custom Port')}
            value={typed ?? (isNumber ? String(port) : '')}
            disabled={submitting}
            autoFocus={typed !== null}
            onFocus={({ target }) => target.select()}
            onChange={({ target }) => {
              setTyped(target.value);
              onFieldChange({ [field]: Number(target.value) });
            }}
            onBlur={() => {
              if (!isNumber) return;
              setTyped(null);
              choose(Number(port));
            }}
          />
        )}
      </div>
    </div>
  );
}
