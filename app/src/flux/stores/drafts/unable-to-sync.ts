import { localized } from '../../../intl';
import { AccountStore } from '../account-store';

/** Nothing leaves from an account that has no sync engine. */
export function unableToSync(accountId: string): Error {
  const address = AccountStore.accountForId(accountId)?.emailAddress ?? accountId;
  return new Error(localized('Quenby is unable to sync %@', address));
}
