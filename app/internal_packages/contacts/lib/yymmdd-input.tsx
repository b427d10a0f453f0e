import { localized } from 'quenby-exports';
import { Fragment, useRef, type FocusEvent } from 'react';
import type { DateRecord } from './contact-form-data';

export interface YYMMDDInputProps {
  readonly value: DateRecord | undefined;
  readonly onChange: (date: DateRecord) => void;
}

/** A birthday, of which not everything need be known. */
export function YYMMDDInput({ value, onChange }: YYMMDDInputProps) {
  const group = useRef<HTMLFieldSetElement>(null);
  const fields = [
    { part: 'year', label: localized('Year'), placeholder: localized('YYYY'), width: 60 },
    { part: 'month', label: localized('Month'), placeholder: localized('MM'), width: 50, max: 12 },
    { part: 'day', label: localized('Day'), placeholder: localized('DD'), width: 46, max: 31 },
  ] as const;
  const report = (_event: FocusEvent) => {
    const [year, month, day] = [...group.current!.querySelectorAll('input')].map(input =>
      Number(input.value),
    );
    onChange({ year, month, day });
  };
  return (
    <fieldset ref={group} className="birthday-input">
      <legend>{localized('Birthday')}</legend>
      {fields.map(({ part, label, placeholder, width, ...range }) => (
        <Fragment key={part}>
          {part !== 'year' && <span className="separator">/</span>}
          <input
            type="number"
            min={1}
            {...range}
            aria-label={label}
            placeholder={placeholder}
            style={{ width }}
            defaultValue={knownPart(value?.[part])}
            onBlur={report}
          />
        </Fragment>
      ))}
    </fieldset>
  );
}

const knownPart = (part: number | null | undefined) => (part && part > 0 ? `${part}` : '');
