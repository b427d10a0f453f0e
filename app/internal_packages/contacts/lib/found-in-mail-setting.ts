import { useStores } from 'quenby-component-kit';
import type { Listenable } from 'quenby-store';

const KEY = 'core.contacts.findInMailDisabled';

const setting: Listenable = {
  listen(callback) {
    const change = AppEnv.config.onDidChange(KEY, callback);
    return () => change.dispose();
  },
};

const accountIds = (): readonly string[] => AppEnv.config.get(KEY) ?? [];

/** The accounts of which nobody is suggested who was only found in mail. */
export const useAccountsWithoutSuggestions = () => useStores([setting], accountIds);

export function toggleSuggestions(accountId: string): void {
  const others = accountIds().filter(id => id !== accountId);
  const isOff = others.length < accountIds().length;
  AppEnv.config.set(KEY, isOff ? others : [...others, accountId]);
}
