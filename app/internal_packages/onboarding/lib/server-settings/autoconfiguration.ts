/*
 * Fetches a domain's XML description of its mail servers and turns it into a filled account. Two
 * addresses are asked in turn, one provider is picked from the file, and its servers become
 * settings with the prefixes imap and smtp. A missing file, an unfit provider or an empty
 * direction gives null instead of an error, so the caller can go on to another source.
 */
import { Platform, type Account } from 'quenby-exports';
import { domainOf, localPartOf } from './address-parts';
import { filledAccount, passwordsOf, type FoundSettings } from './filled-account';
import type { Protocol } from './standard-ports';

/**
 * From the file's socket types to the values that settings use. Encryption is given up only for an
 * explicit plain; a missing or unknown type becomes STARTTLS in settingsFor.
 */
const SECURITIES: Readonly<Record<string, string>> = {
  plain: 'none',
  STARTTLS: 'STARTTLS',
  SSL: 'SSL / TLS',
};

/** Somebody is waiting, and most domains have no such file. */
const LONGEST_WAIT = 10_000;

/**
 * Asks the domain itself how its mail is reached, by the protocol that Mozilla has made for this.
 * Null when it does not say.
 */
export async function TryThunderbirdAutoconfig(account: Account): Promise<Account | null> {
  const domain = domainOf(account.emailAddress);
  // The second address is asked only if the first gave no readable file, so two timeouts add up to
  // 20 seconds. A readable file without usable servers ends the search.
  const config =
    (await getThunderbirdAutoconfig(`https://autoconfig.${domain}/mail/config-v1.1.xml`)) ??
    (await getThunderbirdAutoconfig(
      `https://${domain}/.well-known/autoconfig/mail/config-v1.1.xml`,
    ));
  const provider = config && providerFor(domain, config);
  const incoming = provider ? childrenOf(provider, 'incomingServer') : [];
  const outgoing = provider ? childrenOf(provider, 'outgoingServer') : [];
  if (incoming.length === 0 || outgoing.length === 0) return null;
  return filledAccount(account, {
    ...settingsFor('imap', incoming, account),
    ...settingsFor('smtp', outgoing, account),
    ...passwordsOf(account),
    container_folder: '',
  });
}

/** The root of the file at the address, if there is one. */
export async function getThunderbirdAutoconfig(url: string): Promise<Element | null> {
  try {
    const response = await Platform.fetchFromAnywhere(url, {
      signal: AbortSignal.timeout(LONGEST_WAIT),
    });
    if (!response.ok) return null;
    const file = new DOMParser().parseFromString(await response.text(), 'application/xml');
    // DOMParser does not throw on malformed XML but returns a document that contains a parsererror
    // element.
    return file.querySelector('parsererror') ? null : file.documentElement;
  } catch {
    return null;
  }
}

function providerFor(domain: string, config: Element): Element | undefined {
  const providers = childrenOf(config, 'emailProvider');
  // A lone provider is taken whatever its id says; among several, the id has to equal the domain
  // exactly.
  if (providers.length === 1) return providers[0];
  return providers.find(provider => provider.getAttribute('id') === domain);
}

function settingsFor(
  protocol: Protocol,
  servers: readonly Element[],
  { emailAddress }: Account,
): FoundSettings {
  // The first server of the protocol counts. If incoming servers are listed but none is imap, the
  // host is guessed as imap. plus the domain, and port, username and security are left out.
  const server = servers.find(one => one.getAttribute('type') === protocol);
  const host = server && textOf(server, 'hostname');
  return {
    [`${protocol}_host`]: host || `${protocol}.${domainOf(emailAddress)}`,
    ...(server && {
      [`${protocol}_port`]: textOf(server, 'port'),
      [`${protocol}_username`]:
        textOf(server, 'username') === '%EMAILLOCALPART%'
          ? localPartOf(emailAddress)
          : emailAddress,
      [`${protocol}_security`]: SECURITIES[textOf(server, 'socketType') ?? ''] ?? 'STARTTLS',
    }),
    [`${protocol}_allow_insecure_ssl`]: false,
  };
}

function childrenOf(element: Element, name: string): Element[] {
  // Looks at direct children only, and by local name, so that a namespace prefix in the file makes
  // no difference.
  return [...element.children].filter(child => child.localName === name);
}

function textOf(element: Element, name: string): string | undefined {
  return childrenOf(element, name)[0]?.textContent?.trim();
}
