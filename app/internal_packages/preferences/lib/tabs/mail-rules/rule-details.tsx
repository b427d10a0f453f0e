import { ScenarioEditor, ScrollRegion } from 'quenby-component-kit';
import {
  AccountStore,
  Actions,
  MailRulesTemplates,
  keepsNoFilters,
  localized,
  localizedReactFragment,
  sieveStatusForAccount,
  type MailRule,
} from 'quenby-exports';
import { useEffect, useMemo, useReducer, useRef } from 'react';

const { ActionTemplatesForAccount, ConditionMode, ConditionTemplatesForAccount } =
  MailRulesTemplates;

/** What the rule looks for, and what it does. */
export function RuleDetails({ rule }: { readonly rule: MailRule }) {
  const { changed, change, commit } = useChanges(rule);
  const { accountId, conditionMode, conditions, actions } = changed;
  const account = AccountStore.accountForId(accountId);
  // Their choices are live lists, which would begin anew with every key.
  const actionTemplates = useMemo(() => ActionTemplatesForAccount(account), [accountId]);
  return (
    <ScrollRegion className="rule-details" onBlur={commit}>
      {rule.disabled && <DisabledNotice rule={rule} />}
      <p className="condition-mode">
        {localizedReactFragment(
          'If %@ of the following conditions are met:',
          <select
            key="mode"
            aria-label={localized('Conditions')}
            value={conditionMode}
            onChange={event =>
              change({ conditionMode: event.target.value as MailRule['conditionMode'] })
            }
          >
            <option value={ConditionMode.Any}>{localized('Any')}</option>
            <option value={ConditionMode.All}>{localized('All')}</option>
          </select>,
        )}
      </p>
      <ScenarioEditor
        instances={conditions}
        templates={ConditionTemplatesForAccount(account)}
        onChange={changed => change({ conditions: changed })}
      />
      <p>{localized('Perform these actions:')}</p>
      <ScenarioEditor
        instances={actions}
        templates={actionTemplates}
        onChange={changed => change({ actions: changed })}
      />
      {/* It comes and goes while the rule is written. Above, it would move the fields away from the pointer. */}
      {!rule.disabled && <PlaceNotice rule={rule} />}
    </ScrollRegion>
  );
}

/**
 * What is typed counts when its field is left: new mail is sorted by a rule at once, also by "a" for "ann", and
 * forwarded to half an address.
 */
function useChanges(rule: MailRule) {
  const typed = useRef<Partial<MailRule>>({});
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const commit = () => {
    const changes = typed.current;
    typed.current = {};
    if (Object.keys(changes).length > 0) Actions.updateMailRule(rule.id, changes);
  };
  const change = (changes: Partial<MailRule>) => {
    typed.current = { ...typed.current, ...changes };
    if (document.activeElement?.matches('input[type="text"]')) redraw();
    else commit();
  };
  useEffect(() => {
    const beforeEnd = () => {
      commit();
      return true;
    };
    AppEnv.onBeforeUnload(beforeEnd);
    return () => {
      AppEnv.removeUnloadCallback(beforeEnd);
      commit();
    };
  }, []);
  return { changed: { ...rule, ...typed.current }, change, commit };
}

function DisabledNotice({ rule: { id, disabledReason } }: { readonly rule: MailRule }) {
  const enable = () => Actions.updateMailRule(id, { disabled: false, disabledReason: null });
  return (
    <div className="rule-state is-disabled">
      <button className="btn btn-small" onClick={enable}>
        {localized('Enable')}
      </button>
      <div>
        {localized(
          'This rule has been disabled. Make sure the actions below are valid and re-enable the rule.',
        )}
        {disabledReason && <div dir="auto">({disabledReason})</div>}
      </div>
    </div>
  );
}

/** Where the rule runs. */
function PlaceNotice({ rule: { id, accountId } }: { readonly rule: MailRule }) {
  const status = sieveStatusForAccount(accountId);
  if (status?.serverRuleIds.has(id)) {
    return (
      <div className="rule-state is-on-server">
        {localized(
          'This rule runs on the mail server: it filters mail as it arrives, even when Quenby is closed.',
        )}
      </div>
    );
  }
  const reason = status?.localReasons.get(id) ?? status?.lastError;
  // Where the server keeps no filters, the page says already that rules run here.
  if (!reason || keepsNoFilters(reason)) return null;
  return (
    <div className="rule-state">
      {`${localized('This rule runs only while Quenby is open')} (${reason}).`}
    </div>
  );
}
