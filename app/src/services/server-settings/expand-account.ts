import { KESTOVA_PRESET } from '../../config/service-addresses';
import type { Account } from '../../flux/models/account';
import { AccountStore } from '../../flux/stores/account-store';
import { fetchFromAnywhere } from '../../platform/http-client';
import { mxRecordsForDomain } from '../../platform/mx-records';
import { findServers, serversOfTable, type Surroundings } from './find-servers';

/** The container folder that accounts have without anybody choosing it. */
const USUAL_CONTAINER_FOLDER = 'Quenby';

interface DiscoveryOptions {
  /** The address is one of the hosted service's: nobody need be asked. */
  readonly kestovaOnly?: boolean;
}

/** Completes an account that is being set up with the servers of its mailbox. */
export async function expandAccountWithCommonSettings(
  account: Account,
  { kestovaOnly = false }: DiscoveryOptions = {},
): Promise<Account> {
  const chosenFolder = AccountStore.containerFolderDefaultGetter();
  const surroundings: Surroundings = {
    mxRecords: mxRecordsForDomain,
    fetch: fetchFromAnywhere,
    tell: text => console.log(text),
    containerFolder: chosenFolder === USUAL_CONTAINER_FOLDER ? undefined : chosenFolder,
  };
  if (kestovaOnly) return serversOfTable(account, KESTOVA_PRESET, surroundings);
  return findServers(account, surroundings);
}
