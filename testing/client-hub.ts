import * as DateUtils from '../app/src/date-utils';
import type { Account } from '../app/src/flux/models/account';
import { emailIsEquivalent } from '../app/src/flux/models/utils/email-addresses';
import { installHub, type ExportsHub } from '../app/src/global/hub';

/** Lets models ask their stores as in a window, for a user with these accounts. */
export function installHubForAccounts(
  accounts: readonly Account[],
  others: Partial<ExportsHub> = {},
): void {
  const AccountStore = {
    accounts: () => accounts,
    accountForId: (id: string) => accounts.find(account => account.id === id),
    // The leading null gives each account an entry besides those for its aliases: two aliases make
    // three entries.
    aliasesFor: (ids: readonly string[]) =>
      accounts
        .filter(({ id }) => ids.includes(id))
        .flatMap(account => [null, ...account.aliases].map(each => account.meUsingAlias(each))),
    accountForEmail: (email: string) =>
      accounts.find(account => emailIsEquivalent(account.emailAddress, email)) ?? null,
    emailAddresses: () => accounts.map(account => account.emailAddress),
  } as ExportsHub['AccountStore'];
  // Spread last, so an AccountStore among the others replaces this one as a whole. The cast hides
  // what is absent from the hub until a model asks for it.
  installHub({ DateUtils, AccountStore, ...others } as ExportsHub);
}
