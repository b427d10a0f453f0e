import type { Account } from '../flux/models/account';
import { hub } from '../global/hub';
import { isBrowser } from '../platform/current-platform';
import { isKestovaHosted } from '../services/hosted-mailboxes/is-kestova-hosted';
import { links } from '../services/hosted-mailboxes/mailbox-links';
import { directFilterServer } from './direct-filter-server';
import { hostedFilterServer, HTTPRefusal } from './hosted-filter-server';
import { keepsNoFilters, NoFilterServer } from './no-filter-server';

/** The mail server of one account, as far as it filters mail. */
export interface FilterServer {
  state(): Promise<FilterServerState>;
  /** Makes the server run our script, beside another one that is active. */
  publish(script: string): Promise<void>;
  /** Takes filters of a webmail out of the active script. */
  removeFilters(filterIds: readonly string[]): Promise<void>;
}

export interface FilterServerState {
  /** What scripts may use there, with white space between the names. */
  readonly capabilities: string;
  /** Empty when no script is active. */
  readonly activeScript: string;
  /** The names of the scripts that don't run. */
  readonly inactiveScripts: readonly string[];
  readonly runsQuenbyScript: boolean;
  /** The text of our script, where the server tells it. */
  readonly quenbyScript?: string;
  /** The address of somebody else who uses the mailbox, and whose rules our script has. */
  readonly rulesOf?: string;
}

/** Fails with `NoFilterServer` when there is nobody to ask. */
export async function filterServerFor(account: Account): Promise<FilterServer> {
  if (isBrowser()) return hostedFilterServer(account.id);
  // The service opens no port for filters where it has no certificate.
  const mailboxId = isKestovaHosted(account) && links()[account.id];
  const token = mailboxId && hub().IdentityStore.identity()?.token;
  return token ? hostedFilterServer(mailboxId, token) : directFilterServer(account);
}

/** Whether nothing is wrong with the account but that its mail server keeps no filters. */
export function isWithoutFilters(failure: Error): boolean {
  // The hosted service's word for it.
  if (failure instanceof HTTPRefusal) return failure.status === 501;
  return failure instanceof NoFilterServer || keepsNoFilters(failure.message);
}
