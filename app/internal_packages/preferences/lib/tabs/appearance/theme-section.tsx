/*
 * Puts a button that dispatches the command for the theme picker beside the one setting whose
 * control is built from the schema.
 */
import { localized, withDots } from 'quenby-exports';
import { SettingsSection } from '../../settings-section';
import { ConfigSchemaItem } from '../config-schema-item';
import type { SettingsPageProps } from '../settings-page';

export function ThemeSection({ config, configSchema }: SettingsPageProps) {
  // Both the appearance group and its useSystemAccent node must be in the schema. Without the
  // group this line throws.
  const { properties } = configSchema.properties!.appearance!;
  return (
    <SettingsSection title={localized('Theme and Style')}>
      <div className="setting-controls">
        <button
          className="btn btn-small"
          onClick={() => AppEnv.commands.dispatch('window:launch-theme-picker')}
        >
          {withDots(localized('Change Theme'))}
        </button>
        <ConfigSchemaItem
          configSchema={properties!.useSystemAccent!}
          keyPath="core.appearance.useSystemAccent"
          config={config}
        />
      </div>
    </SettingsSection>
  );
}
