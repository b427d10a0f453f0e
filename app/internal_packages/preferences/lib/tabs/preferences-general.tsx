import type { ConfigLike } from 'quenby-component-kit';
import { localized, type SchemaNode } from 'quenby-exports';
import { ConfigSchemaItem } from './config-schema-item';

interface PreferencesGeneralProps {
  readonly config: ConfigLike;
  /** Of everything below "core". */
  readonly configSchema: SchemaNode;
}

/** The settings that concern the whole program. */
export function PreferencesGeneral({ config, configSchema }: PreferencesGeneralProps) {
  const sections = [
    ['reading', localized('Reading')],
    ['composing', localized('Composing')],
    ['sending', localized('Sending')],
    ['notifications', localized('Notifications')],
    ['attachments', localized('Attachments')],
  ] as const;
  return (
    <div className="container-general">
      {sections.map(([key, keyName]) => (
        <ConfigSchemaItem
          key={key}
          configSchema={configSchema.properties![key]!}
          keyName={keyName}
          keyPath={`core.${key}`}
          config={config}
        />
      ))}
    </div>
  );
}
PreferencesGeneral.displayName = 'PreferencesGeneral';
