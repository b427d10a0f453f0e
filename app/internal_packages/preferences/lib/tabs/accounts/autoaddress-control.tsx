import { localized, type Account, withColon } from 'quenby-exports';

type Autoaddress = Account['autoaddress'];

interface AutoaddressControlProps {
  readonly autoaddress: Autoaddress;
  readonly onChange: (autoaddress: Autoaddress) => void;
  readonly onLeave: () => void;
}

/** Who gets a copy of every message that is written in the account. */
export function AutoaddressControl({ autoaddress, onChange, onLeave }: AutoaddressControlProps) {
  const { type, value } = autoaddress;
  return (
    <>
      <div className="autoaddress-type">
        {localized('When composing, automatically')}
        <span>
          <select
            aria-label={localized('Automatically CC or BCC recipients')}
            value={type}
            onChange={event => onChange({ type: event.target.value as Autoaddress['type'], value })}
            onBlur={onLeave}
          >
            <option value="cc">{localized('Cc')}</option>
            <option value="bcc">{localized('Bcc')}</option>
          </select>
          {withColon('')}
        </span>
      </div>
      <input
        type="text"
        aria-label={localized('Comma-separated email addresses to automatically CC or BCC')}
        placeholder={localized('Comma-separated email addresses')}
        value={value}
        onChange={event => onChange({ type, value: event.target.value })}
        onBlur={onLeave}
      />
    </>
  );
}
AutoaddressControl.displayName = 'AutoaddressControl';
