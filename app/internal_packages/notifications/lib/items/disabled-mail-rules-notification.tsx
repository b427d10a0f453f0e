/*
 * Shows a single banner as long as MailRulesStore lists disabled rules, however many there are,
 * with a button that leads to them in the preferences.
 */
import { Notification, useStores } from 'quenby-component-kit';
import { Actions, MailRulesStore, localized } from 'quenby-exports';

/** Rules are switched off when they fail: mail then lies where nobody expects it. */
export function DisabledMailRulesNotification() {
  const [first] = useStores([MailRulesStore], () => MailRulesStore.disabledRules());
  if (!first) return null;
  const showRules = () => {
    // Picks the tab before the preferences open, on the account of the first disabled rule.
    Actions.switchPreferencesTab('Mail Rules', { accountId: first.accountId });
    Actions.openPreferences();
  };
  return (
    <Notification
      priority="2"
      isError
      icon="wendmoor-defaultclient.png"
      title={localized('One or more of your mail rules have been disabled.')}
      actions={[{ label: localized('View Mail Rules'), fn: showRules }]}
    />
  );
}
DisabledMailRulesNotification.displayName = 'DisabledMailRulesNotification';
