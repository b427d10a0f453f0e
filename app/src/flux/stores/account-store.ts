import type { Account } from '../models/account';

/** The user's mail accounts. Nothing keeps them yet, so everybody is a stranger. */
export const AccountStore = {
  accounts(): readonly Account[] {
    return [];
  },

  /** The account whose own address or alias this is. */
  accountForEmail(_email: string): Account | null {
    return null;
  },

  /** The addresses of all accounts and aliases. */
  emailAddresses(): readonly string[] {
    return [];
  },
};
