/*
 * Shows and edits the mail rules of one account at a time. The rules view supplies the account,
 * its rules and the selected rule, and takes the person's choices. The page first lists what runs
 * on the mail server, then the program's own rules with the details of the selected one, and last
 * the processing of the whole inbox. The notes in between depend on the platform, on whether the
 * server runs a rule, and on what the rules ask for.
 */
import { useStores } from 'quenby-component-kit';
import {
  AccountStore,
  Actions,
  MailRulesTemplates,
  Platform,
  localized,
  sieveStatusForAccount,
  withColon,
} from 'quenby-exports';
import { useEffect, useRef } from 'react';
import { PreferencesIcon } from '../preferences-icon';
import { InboxProcessing } from './mail-rules/inbox-processing';
import { RuleDetails } from './mail-rules/rule-details';
import { RuleList } from './mail-rules/rule-list';
import { useRulesView } from './mail-rules/rules-view';
import { ServerMailRules } from './mail-rules/server-mail-rules';

interface PreferencesMailRulesProps {
  /** Whose rules are wanted, when a notice has led here. */
  readonly accountId?: string;
}

/** What happens to new mail, account by account. */
export function PreferencesMailRules({ accountId: wanted }: PreferencesMailRulesProps) {
  const accounts = useStores([AccountStore], () => AccountStore.accounts());
  const { view, chooseAccount, select } = useRulesView(wanted);
  const { accountId, rules, selectedId } = view;
  // Tells the list whether its first rule was just created with the button on this page. A ref,
  // since changing it should not cause a render by itself.
  const isFirstNew = useRef(false);
  // Runs after the render in which the list has received the flag, so the new rule still gets it.
  // With no rules the flag stays, because the rule asked for may not have arrived yet.
  useEffect(() => {
    // Another one may come from elsewhere, such as the mail server.
    if (rules.length > 0) isFirstNew.current = false;
  }, [rules]);
  // Undefined when nothing is selected or the id belongs to no rule in the list; a hint then takes
  // the place of the details.
  const selected = rules.find(({ id }) => id === selectedId);
  const account = accounts.find(({ id }) => id === accountId);
  // No account is chosen, or the chosen one is no longer in the store. This has to stay below the
  // hooks, which must run in the same order at each render.
  if (!accountId || !account) return null;
  // True from one rule on the server upwards. An account without a status counts as having none,
  // and outside a browser the note then says that rules run only while the program is open.
  const runsOnServer = Boolean(sieveStatusForAccount(accountId)?.serverRuleIds.size);
  // The details are keyed by the rule's id, so choosing another rule starts them afresh and
  // carries over no half-finished input.
  return (
    <div className="container-mail-rules">
      <label className="rules-account">
        {withColon(localized('Account'))}
        <select
          aria-label={localized('Account')}
          value={accountId}
          onChange={event => chooseAccount(event.target.value)}
        >
          {accounts.map(({ id, label }) => (
            <option key={id} value={id} dir="auto">
              {label}
            </option>
          ))}
        </select>
      </label>
      <p className="platform-note">{localized('Rules only apply to the selected account.')}</p>

      <ServerMailRules account={account} />

      <h2>
        {Platform.isBrowser() ? localized('Quenby rules') : localized('In Quenby on this computer')}
      </h2>
      {rules.length === 0 ? (
        <div className="no-rules">
          <PreferencesIcon tabId="Mail Rules" size={48} />
          <h2>{localized('No rules')}</h2>
          <button
            className="btn"
            onClick={() => {
              // Set before the action, because the list reads the flag as soon as the new rule
              // makes it appear.
              isFirstNew.current = true;
              Actions.addMailRule({ accountId });
            }}
          >
            {localized('Create a new Rule')}
          </button>
        </div>
      ) : (
        <div className="rules">
          <RuleList
            {...{ accountId, rules, selected }}
            isFirstNew={isFirstNew.current}
            onSelect={select}
          />
          {selected ? (
            <RuleDetails key={selected.id} rule={selected} />
          ) : (
            <div className="no-rule">{localized('Create a rule or select one to get started')}</div>
          )}
        </div>
      )}
      {/* Longer once the server has a rule, which must not move the fields of the next. */}
      <p className="platform-note">
        {Platform.isBrowser()
          ? localized(
              'Rules are published to your Kestova mail server and filter mail as it arrives — even when Quenby is closed. Rules the server cannot express run here while Quenby is open.',
            )
          : runsOnServer
            ? localized(
                'Rules are published to your mail server and filter mail as it arrives — even when Quenby is closed. Rules the server cannot express run here while Quenby is open.',
              )
            : localized(
                'These rules run only in Quenby on this computer, and only while it is open.',
              )}
      </p>
      <InboxProcessing accountId={accountId} />
      <p className="platform-note">
        {localized(
          'By default, mail rules are only applied to new mail as it arrives. Applying rules to your entire inbox may take a long time and degrade performance.',
        )}
      </p>
      {rules.some(MailRulesTemplates.asksForHeaders) && (
        <p className="platform-note">
          {localized(
            'Rules about "%@" or "%@" are left out there: they only apply to new mail.',
            localized('Header'),
            localized('Sender'),
          )}
        </p>
      )}
    </div>
  );
}
PreferencesMailRules.displayName = 'PreferencesMailRules';
