import type { Account } from '../models/account';

const NO_ADDRESS =
  'Assertion failure: One of the accounts in config.json did not have an emailAddress, and was removed. You should re-link the account.';
const SAME_ID =
  'Assertion failure: Two of the accounts in config.json had the same ID and one was removed. Please give each account a separate ID.';
const SAME_ADDRESS =
  'Assertion failure: Two of the accounts in config.json had the same email address and one was removed.';

export interface CheckedAccounts {
  readonly accounts: readonly Account[];
  /** What was wrong with the last one that had to go. */
  readonly fault: string | null;
}

/** Leaves out accounts that nobody could tell apart or reach. Of two alike, the first one stays. */
export function withoutImpossibleAccounts(all: readonly Account[]): CheckedAccounts {
  const accounts: Account[] = [];
  let fault: string | null = null;
  for (const account of all) {
    const reason = faultOf(account, accounts);
    if (reason) fault = reason;
    else accounts.push(account);
  }
  return { accounts, fault };
}

function faultOf(account: Account, others: readonly Account[]): string | null {
  if (!account.emailAddress) return NO_ADDRESS;
  if (others.some(other => other.id === account.id)) return SAME_ID;
  if (others.some(other => other.emailAddress === account.emailAddress)) return SAME_ADDRESS;
  return null;
}
