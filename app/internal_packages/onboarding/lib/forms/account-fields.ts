import type { Account } from 'quenby-exports';
import type { FieldChanges } from './setup-form';

const SETTING = /^settings\.(.+)$/;

/** What a field shows. */
export function valueOf(account: Account, field: string): string {
  const setting = SETTING.exec(field)?.[1];
  const value = setting ? account.settings[setting] : account[field as keyof Account];
  return value === undefined || value === null ? '' : String(value);
}

/** A copy of the account with the new values. */
export function withChanges(account: Account, changes: FieldChanges): Account {
  const changed = account.clone();
  for (const [field, value] of Object.entries(changes)) {
    const setting = SETTING.exec(field)?.[1];
    if (setting) changed.settings[setting] = value;
    else
      Object.assign(changed, { [field]: field === 'emailAddress' ? String(value).trim() : value });
  }
  return changed;
}
