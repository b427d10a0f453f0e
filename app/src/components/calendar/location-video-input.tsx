import { localized } from '../../intl';

interface LocationVideoInputProps {
  readonly value: string;
  readonly onChange: (value: string) => void;
}

/** Where people meet: a place, or the address of a video call. */
export function LocationVideoInput({ value, onChange }: LocationVideoInputProps) {
  return (
    <input
      className="event-location-input"
      type="text"
      placeholder={localized('Add Location or Video Call')}
      aria-label={localized('Location or Video Call')}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}
