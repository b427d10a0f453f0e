import { AccountStore, KESTOVA_PRESET, Platform, type Account } from 'quenby-exports';
import { domainOf } from './address-parts';
import { TryThunderbirdAutoconfig } from './autoconfiguration';
import { filledAccount } from './filled-account';
import { mailcoreTemplateFor, settingsFromMailcore } from './mailcore-template';
import { fallbackTemplate, providerTemplateFor, settingsFromProvider } from './provider-template';

/** The container folder that accounts have without anybody choosing it. */
const USUAL_CONTAINER_FOLDER = 'Quenby';

interface DiscoveryOptions {
  /** The address is one of the hosted service's: nobody need be asked. */
  readonly kestovaOnly?: boolean;
}

/**
 * Finds out how the account's mail is reached. Gives a completed copy, in any case: whether the
 * settings work is to be tried.
 */
export async function expandAccountWithCommonSettings(
  account: Account,
  { kestovaOnly = false }: DiscoveryOptions = {},
): Promise<Account> {
  if (kestovaOnly) return fromProviderTable(account, KESTOVA_PRESET);

  const domain = domainOf(account.emailAddress);
  const template = mailcoreTemplateFor(domain, await Platform.mxRecordsForDomain(domain));
  if (template) {
    console.log(`Using Mailcore Template: ${JSON.stringify(template, null, 2)}`);
    return filledAccount(account, settingsFromMailcore(template, account));
  }
  const configured = await TryThunderbirdAutoconfig(account);
  if (configured) {
    console.log('Returning populated settings from autoconfig');
    return configured;
  }
  return fromProviderTable(account, domain);
}

function fromProviderTable(account: Account, name: string): Account {
  let template = providerTemplateFor(name) ?? providerTemplateFor(account.provider);
  if (template) {
    console.log(`Using Quenby Template: ${JSON.stringify(template, null, 2)}`);
  } else {
    console.log('Using Fallback Template');
    template = fallbackTemplate(domainOf(account.emailAddress));
  }
  const filled = filledAccount(account, settingsFromProvider(template, account));
  const chosenFolder = AccountStore.containerFolderDefaultGetter();
  if (chosenFolder !== USUAL_CONTAINER_FOLDER) filled.settings.container_folder ||= chosenFolder;
  return filled;
}
