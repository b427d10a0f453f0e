import { getDomain } from 'tldts';
import type { Account } from '../account';
import type { ServerTrust } from '../connection/server-trust';

/**
 * Where the mail password may go. Calendars are looked for at the person's domain, and many a domain's
 * web site belongs to somebody else.
 */
export class PasswordRule {
  private readonly domains: readonly string[];
  private readonly hosts = new Set<string>();

  constructor(
    private readonly account: Pick<Account, 'imap' | 'davUrl'>,
    /** Servers below the address's own domain that its name service names, and those that they led to. */
    public namedHosts: readonly string[] = [],
  ) {
    const imapHost = account.imap.host.toLowerCase();
    const domain = registeredDomain(imapHost);
    this.domains = domain ? [domain] : [];
    for (const host of [imapHost, ...namedHosts]) this.hosts.add(host.toLowerCase());
    if (account.davUrl) this.hosts.add(hostOf(new URL(account.davUrl)));
  }

  allows(url: URL): boolean {
    const host = hostOf(url);
    const isSafe = url.protocol === 'https:' || (url.protocol === 'http:' && isThisComputer(host));
    if (!isSafe) return false;
    return this.hosts.has(host) || this.domains.some(domain => isBelow(host, domain));
  }

  /**
   * Whether the password may follow where a server leads. One that may see it knows where its own provider keeps
   * this person's calendars, such as on one of a hundred numbered hosts.
   */
  follows(from: URL, to: URL): boolean {
    const domain = registeredDomain(hostOf(from));
    const isOfProvider = domain !== null && isBelow(hostOf(to), domain);
    if (!this.allows(to) && this.allows(from) && isOfProvider) {
      this.hosts.add(hostOf(to));
      this.namedHosts = [...this.namedHosts, hostOf(to)];
    }
    return this.allows(to);
  }

  /** What the person allowed for the mail server counts for no other. */
  trustIn(url: URL): ServerTrust {
    const { imap } = this.account;
    return hostOf(url) === imap.host.toLowerCase() ? imap : {};
  }
}

export const isBelow = (host: string, domain: string) =>
  host === domain || host.endsWith(`.${domain}`);

const registeredDomain = (host: string) => getDomain(host, { allowPrivateDomains: true });

const hostOf = (url: URL) => url.hostname.toLowerCase().replace(/^\[|\]$/g, '');

const isThisComputer = (host: string) =>
  host === 'localhost' || host === '::1' || /^127\.\d+\.\d+\.\d+$/.test(host);
