import { useStores, type ConfigLike } from 'quenby-component-kit';
import { AccountStore, localized } from 'quenby-exports';
import { CheckboxSetting } from '../../checkbox-setting';
import { SettingsSection } from '../../settings-section';

const IS_ON = 'core.workspace.unifiedInbox';
/** Empty for all of them. */
const ACCOUNT_IDS = 'core.workspace.unifiedAccountIds';

interface UnifiedInboxSettingsProps {
  readonly config: Pick<ConfigLike, 'get' | 'set'>;
}

/** Which accounts share one inbox. */
export function UnifiedInboxSettings({ config }: UnifiedInboxSettingsProps) {
  const accounts = useStores([AccountStore], () => AccountStore.accounts());
  if (accounts.length < 2) return null;

  const isOn = config.get(IS_ON) !== false;
  const all = accounts.map(({ id }) => id);
  const chosen = ((config.get(ACCOUNT_IDS) ?? []) as string[]).filter(id => all.includes(id));
  const included = chosen.length > 0 ? chosen : all;
  const toggle = (accountId: string) => {
    const others = included.filter(id => id !== accountId);
    const next = others.length < included.length ? others : [...included, accountId];
    config.set(ACCOUNT_IDS, next.length < all.length ? next : []);
  };
  return (
    <SettingsSection title={localized('Unified Inbox')}>
      <CheckboxSetting
        id="unified-inbox-toggle"
        label={localized('Combine all mailboxes into one unified inbox')}
        isOn={isOn}
        onToggle={() => config.set(IS_ON, !isOn)}
      />
      {isOn && (
        <fieldset className="unified-accounts">
          <legend>{localized('Mailboxes included in the unified inbox:')}</legend>
          {accounts.map(({ id, emailAddress }) => (
            <CheckboxSetting
              key={id}
              id={`unified-acct-${id}`}
              label={emailAddress}
              isOn={included.includes(id)}
              onToggle={() => toggle(id)}
            />
          ))}
        </fieldset>
      )}
    </SettingsSection>
  );
}
UnifiedInboxSettings.displayName = 'UnifiedInboxSettings';
