/*
 * Lays out the general settings, from the workspace to local data. The parts of the schema are
 * taken out of the one passed in, and each generic section gets its part together with the
 * matching path under "core". Composing and notifications first pass through functions that adapt
 * their schema, while the other sections are components of their own. All but the local data work
 * on the same config.
 */
import { localized } from 'quenby-exports';
import { BrowserPushControl } from './browser-push-control';
import { composingSchemaFor } from './composing-schema';
import { ConfigSchemaItem } from './config-schema-item';
import { LanguageSection } from './language-section';
import { LocalDataSection } from './local-data-section';
import { notificationsSchemaFor } from './notifications-schema';
import { SendingSection } from './sending-section';
import type { SettingsPageProps } from './settings-page';
import { WorkspaceSection } from './workspace-section';

/** The settings that concern the whole program. */
export function PreferencesGeneral({ config, configSchema }: SettingsPageProps) {
  // These four parts have to exist in the schema, since they are used below without a check.
  const { reading, composing, notifications, attachments } = configSchema.properties!;
  // The control for browser notifications is a child of their section. Only an exact false turns
  // it off, so a setting that was never made counts as wanted.
  return (
    <div className="container-general">
      <WorkspaceSection config={config} configSchema={configSchema} />
      <LanguageSection config={config} />
      <ConfigSchemaItem
        configSchema={reading!}
        keyName={localized('Reading')}
        keyPath="core.reading"
        config={config}
      />
      <ConfigSchemaItem
        configSchema={composingSchemaFor(composing!)}
        keyName={localized('Composing')}
        keyPath="core.composing"
        config={config}
      />
      <SendingSection config={config} configSchema={configSchema} />
      <ConfigSchemaItem
        configSchema={notificationsSchemaFor(notifications!)}
        keyName={localized('Notifications')}
        keyPath="core.notifications"
        config={config}
      >
        <BrowserPushControl enabled={config.get('core.notifications.enabled') !== false} />
      </ConfigSchemaItem>
      <ConfigSchemaItem
        configSchema={attachments!}
        keyName={localized('Attachments')}
        keyPath="core.attachments"
        config={config}
      />
      <LocalDataSection />
    </div>
  );
}
PreferencesGeneral.displayName = 'PreferencesGeneral';
