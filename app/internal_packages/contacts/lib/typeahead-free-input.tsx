import { Menu } from 'quenby-component-kit';
import { useState, type ChangeEvent, type InputHTMLAttributes } from 'react';

export interface TypeaheadFreeInputProps extends Omit<
  InputHTMLAttributes<HTMLInputElement>,
  'onChange'
> {
  readonly value: string;
  readonly suggestions: readonly string[];
  readonly onChange: (
    event: Pick<ChangeEvent<HTMLInputElement>, 'target' | 'currentTarget'>,
  ) => void;
}

/** A text field that offers completions and takes any text. */
export function TypeaheadFreeInput({ suggestions, ...field }: TypeaheadFreeInputProps) {
  const { value, onChange } = field;
  const [isFocused, setFocused] = useState(false);
  const typed = value.toLowerCase();
  const completions = suggestions.filter(
    each => each.toLowerCase().startsWith(typed) && each !== value,
  );
  const isWhole = completions[0]?.toLowerCase() === value;
  const complete = (completion: string) => {
    const target = { value: completion } as HTMLInputElement;
    onChange({ target, currentTarget: target });
  };
  return (
    <Menu<string>
      className="typeahead"
      items={isFocused ? completions : []}
      itemKey={item => item}
      itemContent={item => item}
      onSelect={complete}
      onEscape={() => setFocused(false)}
      headerComponents={
        <input
          {...field}
          type="text"
          value={isWhole ? completions[0] : value}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
        />
      }
    />
  );
}
