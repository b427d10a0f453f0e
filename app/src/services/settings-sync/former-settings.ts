import { valueForKeyPath } from '../../config/key-paths';
import { isHash } from '../../flux/models/utils/plain-objects';
import { accountAddresses, encodeAccountGroups } from './account-groups';
import { SYNCED } from './synced-settings';

/** What the service has kept of a person in one piece, before it kept each setting by itself. */
export function settingsFromWhole(settings: unknown): Readonly<Record<string, unknown>> {
  if (!isHash(settings)) return {};
  const whole: any = isHash((settings as any)['*']) ? (settings as any)['*'] : settings;
  // Of the device that has stored it.
  const accounts = accountAddresses(whole.accounts);
  const valueOf = (key: string): unknown => {
    switch (key) {
      case 'theme':
        return undefined;
      case 'accountGroups': {
        const groups = whole.accountGroups;
        return Array.isArray(groups) && groups.length > 0
          ? encodeAccountGroups(groups, accounts)
          : undefined;
      }
      case 'core.sending.defaultAccountForSend':
        return accounts.addressOf.get(whole.core?.sending?.defaultAccountIdForSend);
      default:
        return valueForKeyPath(whole, key) ?? undefined;
    }
  };
  const found = SYNCED.map(({ key }) => [key, valueOf(key)] as const);
  return Object.fromEntries(found.filter(([, value]) => value !== undefined));
}
