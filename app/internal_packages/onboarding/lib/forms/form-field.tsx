import { withColon } from 'quenby-exports';
import { valueOf } from './account-fields';
import type { FormProps } from './setup-form';

interface FormFieldProps extends FormProps {
  readonly field: string;
  readonly title: string;
  readonly type?: string;
  readonly optional?: boolean;
}

export function FormField(props: FormFieldProps) {
  const {
    field,
    title,
    type = 'text',
    optional = false,
    account,
    errorFieldNames,
    submitting,
    onFieldChange,
  } = props;
  const value = valueOf(account, field);
  const isToBlame = Boolean(value) && errorFieldNames.includes(field);
  return (
    <div className="form-field">
      <label htmlFor={field}>{withColon(title)}</label>
      <input
        id={field}
        type={type}
        dir={field === 'name' ? 'auto' : 'ltr'}
        value={value}
        disabled={submitting}
        aria-required={!optional}
        aria-invalid={isToBlame}
        spellCheck={false}
        onChange={event => onFieldChange({ [field]: event.target.value })}
      />
    </div>
  );
}
