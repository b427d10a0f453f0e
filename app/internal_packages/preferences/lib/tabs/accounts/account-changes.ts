import type { Account } from 'quenby-exports';
import { useEffect, useEffectEvent, useState } from 'react';

/** What people can change of an account by themselves. */
export type AccountChanges = Partial<
  Pick<Account, 'label' | 'name' | 'autoaddress' | 'aliases' | 'defaultAlias' | 'color'>
>;

/** The account as its owner sees it while they change it. */
export interface AccountUnderEdit {
  readonly account: Account;
  /** Shows the changes. They are saved with the next ones that are, or by `save`. */
  change(changes: AccountChanges): void;
  save(changes?: AccountChanges): void;
}

/**
 * Keeps what is being typed apart from the account, which may change meanwhile: its sync engine breaks
 * down, or another window signs it in anew.
 */
export function useAccountUnderEdit(
  stored: Account,
  onAccountUpdated: (account: Account, changes: AccountChanges) => void,
): AccountUnderEdit {
  const [unsaved, setUnsaved] = useState<AccountChanges>({});
  const save = (changes: AccountChanges = {}) => {
    const all = { ...unsaved, ...changes };
    if (Object.keys(all).length === 0) return;
    setUnsaved({});
    onAccountUpdated(stored, all);
  };
  const saveTheRest = useEffectEvent(() => save());
  useEffect(() => () => saveTheRest(), []);
  return {
    account: Object.assign(stored.clone(), unsaved),
    change: changes => setUnsaved(earlier => ({ ...earlier, ...changes })),
    save,
  };
}
