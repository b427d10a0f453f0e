import type { Account } from '../../flux/models/account';
import { domainOf } from './address-parts';
import { filledAccount } from './filled-account';
import { mailcoreTemplateFor, settingsFromMailcore } from './mailcore-template';
import { fallbackTemplate, providerTemplateFor, settingsFromProvider } from './provider-template';

/** What whoever looks for servers can ask, and tells while doing so. */
export interface Surroundings {
  /** The hosts that take mail for a domain. */
  readonly mxRecords: (domain: string) => Promise<readonly string[]>;
  readonly fetch: (address: string, options: RequestInit) => Promise<Response>;
  readonly tell: (text: string) => void;
  /** Where our folders go in accounts of whose provider nothing else is known. */
  readonly containerFolder?: string | undefined;
}

/**
 * Finds out how the account's mail is reached. Gives a completed copy, in any case: whether the
 * settings work is to be tried.
 */
export async function findServers(account: Account, surroundings: Surroundings): Promise<Account> {
  const { mxRecords, tell } = surroundings;
  const domain = domainOf(account.emailAddress);
  const template = mailcoreTemplateFor(domain, await mxRecords(domain));
  if (template) {
    tell(`Using Mailcore Template: ${JSON.stringify(template, null, 2)}`);
    return filledAccount(account, settingsFromMailcore(template, account));
  }
  // Its reader of XML would otherwise load with every window.
  const { TryThunderbirdAutoconfig } = await import('./autoconfiguration');
  const configured = await TryThunderbirdAutoconfig(account, surroundings.fetch);
  if (configured) {
    tell('Returning populated settings from autoconfig');
    return configured;
  }
  return serversOfTable(account, domain, surroundings);
}

/** From our own table, without asking anybody. `name`: of a domain or a provider. */
export function serversOfTable(
  account: Account,
  name: string,
  { tell, containerFolder }: Pick<Surroundings, 'tell' | 'containerFolder'>,
): Account {
  let template = providerTemplateFor(name) ?? providerTemplateFor(account.provider);
  if (template) {
    tell(`Using Quenby Template: ${JSON.stringify(template, null, 2)}`);
  } else {
    tell('Using Fallback Template');
    template = fallbackTemplate(domainOf(account.emailAddress));
  }
  const filled = filledAccount(account, settingsFromProvider(template, account));
  if (containerFolder) filled.settings.container_folder ||= containerFolder;
  return filled;
}
