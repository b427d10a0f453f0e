import { getDomain } from 'tldts';
import type { Account } from '../account';

/**
 * Where the mail password may go. Calendars are looked for at the person's domain, and many a domain's
 * web site belongs to somebody else.
 */
export class PasswordRule {
  private readonly domains: readonly string[];
  private readonly hosts = new Set<string>();

  constructor(
    private readonly account: Pick<Account, 'imap' | 'davUrl'>,
    /** Servers below the address's own domain that its name service names. */
    namedHosts: readonly string[] = [],
  ) {
    const imapHost = account.imap.host.toLowerCase();
    const domain = getDomain(imapHost, { allowPrivateDomains: true });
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

  /** What the person allowed for the mail server counts for no other. */
  allowsUnprovenCertificate(url: URL): boolean {
    const { host, allowsUnprovenCertificate } = this.account.imap;
    return allowsUnprovenCertificate && hostOf(url) === host.toLowerCase();
  }
}

export const isBelow = (host: string, domain: string) =>
  host === domain || host.endsWith(`.${domain}`);

const hostOf = (url: URL) => url.hostname.toLowerCase().replace(/^\[|\]$/g, '');

const isThisComputer = (host: string) =>
  host === 'localhost' || host === '::1' || /^127\.\d+\.\d+\.\d+$/.test(host);
