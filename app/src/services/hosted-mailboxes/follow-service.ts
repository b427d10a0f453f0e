import { KESTOVA_MAIL } from '../../config/service-addresses';
import { Actions } from '../../flux/actions';
import type { Account } from '../../flux/models/account';
import { isKestovaHosted } from './is-kestova-hosted';

/**
 * Leads the service's accounts to where it is now, for example since it has a public address. Their
 * passwords stay good, and their mail stays here.
 */
export function followService(accounts: readonly Account[]): void {
  if (!KESTOVA_MAIL) return;
  const { host, imapPort, smtpPort, allowsUnprovenCertificate } = KESTOVA_MAIL;
  for (const account of accounts) {
    // Whoever has set the account up by hand meanwhile has told its own servers.
    if (!account.settings['mail_only'] || isKestovaHosted(account)) continue;
    const settings = {
      ...account.settings,
      imap_host: host,
      imap_port: imapPort,
      imap_allow_insecure_ssl: allowsUnprovenCertificate,
      smtp_host: host,
      smtp_port: smtpPort,
      smtp_allow_insecure_ssl: allowsUnprovenCertificate,
    };
    // As after signing in anew: its engine still speaks with the former place.
    Actions.updateAccount(account.id, { settings, authedAt: new Date() });
  }
}
