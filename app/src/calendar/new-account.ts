import type { Account } from '../flux/models/account';

const ACCOUNT_IS_NEW_FOR_MS = 5 * 60_000;

/** How long to wait for the calendars of a new account. */
export const LONGEST_WAIT_FOR_CALENDARS_MS = 20_000;

/** Its calendars come after its first mail. */
export const isNewAccount = ({ authedAt }: Pick<Account, 'authedAt'>) =>
  Date.now() - Number(authedAt) < ACCOUNT_IS_NEW_FOR_MS;
