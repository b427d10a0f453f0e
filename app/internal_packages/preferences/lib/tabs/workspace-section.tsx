import { Platform, localized } from 'quenby-exports';
import { SettingsSection } from '../settings-section';
import { BrowserMailtoHandlerItem } from './browser-mailto-handler-item';
import { ConfigSchemaItem } from './config-schema-item';
import { DefaultMailClientItem } from './default-mail-client-item';
import { LaunchSystemStartItem } from './launch-system-start-item';
import type { SettingsPageProps } from './settings-page';

const SETTINGS = ['showImportant', 'showUnreadForAllCategories', 'use24HourClock'];

export function WorkspaceSection({ config, configSchema }: SettingsPageProps) {
  const { properties } = configSchema.properties!.workspace!;
  const isDesktop = !Platform.isBrowser();
  return (
    <SettingsSection title={localized('Workspace')}>
      {isDesktop ? <DefaultMailClientItem /> : <BrowserMailtoHandlerItem />}
      {isDesktop && <LaunchSystemStartItem />}
      {[...(isDesktop ? ['systemTray'] : []), ...SETTINGS].map(key => (
        <ConfigSchemaItem
          key={key}
          configSchema={properties![key]!}
          keyPath={`core.workspace.${key}`}
          config={config}
        />
      ))}
      {Platform.isLinux() && (
        <div className="platform-note">
          {localized(
            '"%@" only works in XDG-compliant desktop environments. To enable the Quenby icon in the system tray, you may need to install libappindicator or libayatana-appindicator.',
            localized('Launch on system start'),
          )}
        </div>
      )}
    </SettingsSection>
  );
}
WorkspaceSection.displayName = 'WorkspaceSection';
