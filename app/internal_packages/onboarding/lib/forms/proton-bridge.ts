import type { Account } from 'quenby-exports';

const DOMAINS = ['proton.me', 'protonmail.com', 'protonmail.ch', 'pm.me'];
/** They take the mail of domains that people have brought along. */
const MAIL_HOST = /\.protonmail\.ch\.?$/;
const HOST = '127.0.0.1';

type Mailbox = Pick<Account, 'emailAddress' | 'settings'>;

/** @param mailHosts that take the mail of the address's domain */
export function isAtProton(emailAddress: string, mailHosts: readonly string[]): boolean {
  const domain = emailAddress.split('@').at(-1)!.toLowerCase();
  return DOMAINS.includes(domain) || mailHosts.some(host => MAIL_HOST.test(host));
}

export function usesBridge({ emailAddress, settings }: Mailbox, mailHosts: readonly string[]) {
  return settings.imap_host === HOST && isAtProton(emailAddress, mailHosts);
}

/**
 * The account by way of the program that Proton's customers run beside their mail program: there is no other.
 * Nobody vouches for its certificate, and nothing that it is to keep from others leaves the computer.
 */
export function throughBridge(account: Account): Account {
  const found = account.clone();
  for (const [protocol, port] of [['imap', 1143] as const, ['smtp', 1025] as const]) {
    found.settings[`${protocol}_host`] = HOST;
    found.settings[`${protocol}_port`] = port;
    found.settings[`${protocol}_security`] = 'STARTTLS';
    found.settings[`${protocol}_allow_insecure_ssl`] = true;
  }
  return found;
}
