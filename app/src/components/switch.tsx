import type { KeyboardEvent, SyntheticEvent } from 'react';

export interface SwitchProps {
  readonly checked?: boolean;
  /** The switch does not turn by itself. */
  readonly onChange: (event: SyntheticEvent) => void;
  readonly label?: string;
  /** The id of the element that names it. */
  readonly labelledBy?: string;
  readonly className?: string;
}

/** Something that is on or off at once, without being confirmed. */
export function Switch({ checked = false, onChange, label, labelledBy, className }: SwitchProps) {
  const turnByKey = (event: KeyboardEvent) => {
    if (event.key !== ' ' && event.key !== 'Enter') return;
    event.preventDefault();
    onChange(event);
  };
  return (
    <div
      className={[className, 'slide-switch', checked && 'active'].filter(Boolean).join(' ')}
      role="switch"
      aria-checked={checked}
      aria-label={label}
      aria-labelledby={labelledBy}
      tabIndex={0}
      onClick={onChange}
      onKeyDown={turnByKey}
    >
      <div className="handle" />
    </div>
  );
}
Switch.displayName = 'Switch';
