import { AccountStore, type Account } from 'quenby-exports';
import { Store } from './contacts-window-store';

/** Where new contacts go. Who has only one account doesn't have to select it first. */
export function accountInView(): Account | undefined {
  const perspective = Store.perspective();
  if ('accountId' in perspective) return AccountStore.accountForId(perspective.accountId);
  const [account, ...others] = AccountStore.accounts();
  return others.length === 0 ? account : undefined;
}
