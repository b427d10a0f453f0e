/*
 * Turns a node of the config schema into controls. An object becomes a section and renders this
 * component again for each of its properties, extending the key path by a dot and the key, until
 * it reaches nodes that become a select or a checkbox. Values are read from the config during
 * rendering and written back on change, so nothing is held here.
 */
import type { ConfigLike } from 'quenby-component-kit';
import { Platform, type SchemaNode, withColon } from 'quenby-exports';
import type { ReactNode } from 'react';
import { CheckboxSetting } from '../checkbox-setting';
import { SettingsSection } from '../settings-section';

interface ConfigSchemaItemProps {
  readonly configSchema: SchemaNode;
  /** Where the setting is found, such as "core.reading". */
  readonly keyPath: string;
  /** What the heading of a group is made from. */
  readonly keyName?: string;
  readonly config: ConfigLike;
  /** Below the settings of a group. */
  readonly children?: ReactNode;
}

/** The control of one setting, or the section of a group. What is shown comes from the schema. */
export function ConfigSchemaItem(props: ConfigSchemaItemProps) {
  const { configSchema, keyPath, keyName = '', config, children } = props;
  const { type, platforms, advanced, title, note, properties = {} } = configSchema;
  // Returning before the recursion hides a whole group with everything in it.
  if (advanced || (platforms && !platforms.includes(Platform.getPlatform()))) return null;
  const noteBelow = note && <div className="platform-note">{note}</div>;

  if (type === 'object') {
    return (
      <SettingsSection title={readableName(keyName)}>
        {Object.entries(properties).map(([key, node]) => (
          <ConfigSchemaItem
            key={key}
            configSchema={node}
            keyPath={`${keyPath}.${key}`}
            keyName={key}
            config={config}
          />
        ))}
        {children}
        {noteBelow}
      </SettingsSection>
    );
  }
  // Comes before the check for boolean, so a list of values wins over the type. Option values are
  // text: 500 is matched as '500', and set is given text as well, which the config turns back into
  // a number. Labels go by position, so enumLabels must keep the order of enum.
  if (configSchema.enum) {
    return (
      <div className="setting">
        <label htmlFor={keyPath}>{withColon(title ?? '')}</label>
        <select
          id={keyPath}
          value={String(config.get(keyPath))}
          onChange={event => config.set(keyPath, event.target.value)}
        >
          {configSchema.enum.map((value, index) => (
            <option key={index} value={String(value)} dir="auto">
              {configSchema.enumLabels?.[index]}
            </option>
          ))}
        </select>
        {noteBelow}
      </div>
    );
  }
  if (type === 'boolean') {
    return (
      <CheckboxSetting
        id={keyPath}
        label={title}
        isOn={Boolean(config.get(keyPath))}
        onToggle={() => config.toggle(keyPath)}
      >
        {noteBelow}
      </CheckboxSetting>
    );
  }
  // A plain string or number without enum has no control.
  return <span />;
}
ConfigSchemaItem.displayName = 'ConfigSchemaItem';

/** "unifiedInbox" reads "Unified inbox". */
function readableName(key: string): string {
  // 'accountId' becomes 'account_Id', then 'account_id', loses the ending and reads 'Account'.
  // Lower case must come before the cut, which only knows '_id'; 'unread-IDs' keeps its ending and
  // reads 'Unread ids'.
  const words = key
    .trim()
    .replace(/([a-z\d])([A-Z]+)/g, '$1_$2')
    .replace(/[-\s]+/g, '_')
    .toLowerCase()
    .replace(/_id$/, '')
    .replaceAll('_', ' ')
    .trim();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
