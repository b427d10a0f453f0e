import { KESTOVA_PRESET } from '../../config/service-addresses';
import type { Account } from '../../flux/models/account';

/** Whether the account's mail comes through the hosted service. */
export function isKestovaHosted({ settings }: Pick<Account, 'settings'>): boolean {
  return (settings.imap_host ?? '').toLowerCase() === KESTOVA_PRESET.toLowerCase();
}
