import {
  AccountStore,
  MailRulesStore,
  refreshMailRulesFromServer,
  type MailRule,
} from 'quenby-exports';
import { useEffect, useState } from 'react';

/** What the page shows. */
export interface RulesView {
  /** Missing when the person has no account. */
  readonly accountId?: string;
  readonly rules: readonly MailRule[];
  readonly selectedId: string | null;
}

/** Follows the rules of one account, of the first one until another is chosen. */
export function useRulesView(givenAccountId?: string) {
  const [view, setView] = useState(() => viewOf(givenAccountId, null));
  const chooseAccount = (accountId?: string) =>
    setView(({ selectedId }) => viewOf(accountId, selectedId));
  useEffect(() => {
    if (givenAccountId) chooseAccount(givenAccountId);
  }, [givenAccountId]);
  useEffect(() => {
    refreshMailRulesFromServer();
    return MailRulesStore.listen(() => setView(withNewRuleSelected));
  }, []);
  const select = (selectedId: string) => setView(current => ({ ...current, selectedId }));
  return { view, chooseAccount, select };
}

/** The first rule is selected, unless another one was: that may be gone, or of another account. */
function viewOf(accountId: string | undefined, formerId: string | null): RulesView {
  const account = AccountStore.accountForId(accountId ?? '') ?? AccountStore.accounts()[0];
  const rules = account ? MailRulesStore.rulesForAccountId(account.id) : [];
  const selected = formerId ? rules.find(({ id }) => id === formerId) : rules[0];
  return { accountId: account?.id, rules, selectedId: selected?.id ?? null };
}

/** Whoever adds a rule goes on with it. */
function withNewRuleSelected(before: RulesView): RulesView {
  const view = viewOf(before.accountId, before.selectedId);
  const added = view.rules.filter(({ id }) => before.rules.every(rule => rule.id !== id));
  return added.length === 1 ? { ...view, selectedId: added[0]!.id } : view;
}
