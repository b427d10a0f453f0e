/*
 * Draws one labelled checkbox that holds no state: a click only calls `onToggle`, and the tick
 * moves once the owner passes a new `isOn`.
 */
import type { ReactNode } from 'react';

interface CheckboxSettingProps {
  /**
   * Ties the label to its box, so no other element of the document may have it.
   */
  readonly id: string;
  readonly label: ReactNode;
  readonly isOn: boolean;
  readonly isDisabled?: boolean;
  readonly onToggle: () => void;
  /** A note below. */
  readonly children?: ReactNode;
}

/** A setting that is on or off. */
export function CheckboxSetting(props: CheckboxSettingProps) {
  const { id, label, isOn, isDisabled, onToggle, children } = props;
  return (
    <div className="setting">
      <input id={id} type="checkbox" checked={isOn} disabled={isDisabled} onChange={onToggle} />
      <label htmlFor={id}>{label}</label>
      {children}
    </div>
  );
}
