import { useEffect, useState, type SelectHTMLAttributes } from 'react';
import type { Observable } from 'rxjs';
import type { TemplateChoice } from '../mail-rules/template';

/** Stands for nothing, and is never stored. */
const SOURCE_SELECT_NULL = 'NULL';

interface SourceSelectProps extends Omit<SelectHTMLAttributes<HTMLSelectElement>, 'onChange'> {
  readonly value?: string | undefined;
  /** A stream gives the whole list again when it changes. */
  readonly options: readonly TemplateChoice[] | Observable<readonly TemplateChoice[]>;
  readonly onChange: (value: string | null) => void;
}

/** A choice of what there is at the moment, or of nothing. */
export function SourceSelect({ value, options, onChange, ...others }: SourceSelectProps) {
  const [current, setCurrent] = useState<readonly TemplateChoice[]>([]);
  const isStream = 'subscribe' in options;
  useEffect(() => {
    if (!isStream) return undefined;
    const subscription = options.subscribe(setCurrent);
    return () => subscription.unsubscribe();
  }, [options, isStream]);

  return (
    <select
      {...others}
      value={value || SOURCE_SELECT_NULL}
      onChange={({ target }) => onChange(target.value === SOURCE_SELECT_NULL ? null : target.value)}
    >
      <option value={SOURCE_SELECT_NULL} />
      {(isStream ? current : options).map(choice => (
        <option key={choice.value} value={choice.value} dir="auto">
          {choice.name}
        </option>
      ))}
    </select>
  );
}
