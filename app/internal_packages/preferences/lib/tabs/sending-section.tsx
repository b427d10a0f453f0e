import { useStores } from 'quenby-component-kit';
import { AccountStore, forgetSilencedWarnings, localized, type SchemaNode } from 'quenby-exports';
import { ConfigSchemaItem } from './config-schema-item';
import type { SettingsPageProps } from './settings-page';

export function SendingSection({ config, configSchema }: SettingsPageProps) {
  const { sending } = configSchema.properties!;
  // In the schema itself: only an account that exists can be stored.
  sending!.properties!['defaultAccountIdForSend'] = useStores([AccountStore], senderNode);
  return (
    <ConfigSchemaItem
      configSchema={sending!}
      keyName={localized('Sending')}
      keyPath="core.sending"
      config={config}
    >
      <button className="btn btn-small" onClick={forgetSilencedWarnings}>
        {localized('Reset Emails that Ignore Warnings')}
      </button>
    </ConfigSchemaItem>
  );
}
SendingSection.displayName = 'SendingSection';

function senderNode(): SchemaNode {
  const accounts = AccountStore.accounts();
  return {
    type: 'string',
    // The text ends with a colon, which each row adds itself.
    title: localized('Send new messages from:').replace(/\s*[:：]$/, ''),
    default: 'selected-mailbox',
    enum: ['selected-mailbox', ...accounts.map(({ id }) => id)],
    enumLabels: [localized('Selected Account'), ...accounts.map(account => `${account.me()}`)],
  };
}
