import type { ConfigLike } from 'quenby-component-kit';
import type { ReactNode } from 'react';

interface SettingChoicesProps {
  readonly label: string;
  /** The setting that takes the value of the choice. */
  readonly keyPath: string;
  readonly config: ConfigLike;
  readonly choices: readonly {
    readonly value: string;
    readonly label: string;
    readonly note?: string;
    /** Stands before the label. */
    readonly preview?: ReactNode;
  }[];
}

/** All choices of a setting below each other, with what each of them means. */
export function SettingChoices({ label, keyPath, config, choices }: SettingChoicesProps) {
  return (
    <div className="setting-choices" role="radiogroup" aria-label={label}>
      {choices.map(({ value, label: name, note, preview }) => (
        <label key={value}>
          <input
            type="radio"
            name={keyPath}
            checked={config.get(keyPath) === value}
            onChange={() => config.set(keyPath, value)}
          />
          {preview}
          <span>
            {name}
            {note && <small>{note}</small>}
          </span>
        </label>
      ))}
    </div>
  );
}
