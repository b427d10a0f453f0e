import { DomUtils, parseDocument } from 'htmlparser2';
import type { Account } from '../../flux/models/account';
import { domainOf, localPartOf } from './address-parts';
import { filledAccount, passwordsOf, type FoundSettings } from './filled-account';
import type { Surroundings } from './find-servers';
import type { MailProtocol } from './standard-ports';

const SECURITIES: Readonly<Record<string, string>> = {
  plain: 'none',
  STARTTLS: 'STARTTLS',
  SSL: 'SSL / TLS',
};

/** Somebody is waiting, and most domains have no such file. */
const LONGEST_WAIT = 10_000;

type Element = ReturnType<typeof elementsIn>[number];

/**
 * Asks the domain itself how its mail is reached, by the protocol that Mozilla has made for this.
 * Null when it does not say.
 */
export async function TryThunderbirdAutoconfig(
  account: Account,
  fetch: Surroundings['fetch'],
): Promise<Account | null> {
  const domain = domainOf(account.emailAddress);
  const config =
    (await getThunderbirdAutoconfig(`https://autoconfig.${domain}/mail/config-v1.1.xml`, fetch)) ??
    (await getThunderbirdAutoconfig(
      `https://${domain}/.well-known/autoconfig/mail/config-v1.1.xml`,
      fetch,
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
async function getThunderbirdAutoconfig(
  url: string,
  fetch: Surroundings['fetch'],
): Promise<Element | null> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(LONGEST_WAIT) });
    if (!response.ok) return null;
    // Not the window's own parser: the hosted service looks for servers too, and has no window.
    const [root] = elementsIn(parseDocument(await response.text(), { xmlMode: true }).children);
    return root ?? null;
  } catch {
    return null;
  }
}

function providerFor(domain: string, config: Element): Element | undefined {
  const providers = childrenOf(config, 'emailProvider');
  if (providers.length === 1) return providers[0];
  return providers.find(provider => provider.attribs['id'] === domain);
}

function settingsFor(
  protocol: MailProtocol,
  servers: readonly Element[],
  { emailAddress }: Account,
): FoundSettings {
  const server = servers.find(one => one.attribs['type'] === protocol);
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
  return elementsIn(element.children).filter(child => child.name === name);
}

function elementsIn(nodes: ReturnType<typeof parseDocument>['children']) {
  return nodes.filter(node => 'attribs' in node);
}

function textOf(element: Element, name: string): string | undefined {
  const [child] = childrenOf(element, name);
  return child && DomUtils.textContent(child).trim();
}
