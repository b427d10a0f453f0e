import { KESTOVA_MAIL, KESTOVA_PRESET } from '../../config/service-addresses';
import type { Account } from '../../flux/models/account';

/** Whether the account's mail comes through the hosted service. */
export function isKestovaHosted({ settings }: Pick<Account, 'settings'>): boolean {
  if ((settings.imap_host ?? '').toLowerCase() !== KESTOVA_PRESET.toLowerCase()) return false;
  // A service on this machine shares its name with every other mail server and bridge there.
  return !KESTOVA_MAIL || Number(settings.imap_port) === KESTOVA_MAIL.imapPort;
}

/** Also where the service has moved since, and the account does not know it yet. */
export function isSetUpByService(account: Pick<Account, 'settings'>): boolean {
  return account.settings['mail_only'] === true || isKestovaHosted(account);
}
