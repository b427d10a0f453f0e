import { AccountStore } from '../flux/stores/account-store';
import { useStores } from './use-stores';

const FALLBACK_COLORS = [
  '#3f9d75',
  '#4a90d9',
  '#c9772f',
  '#9b59b6',
  '#d9534f',
  '#16a085',
  '#e67e22',
  '#2c82c9',
];

export interface AccountColorProps {
  readonly accountId: string;
}

/** The colour that the person has chosen for an account, else one by its place among them. */
export function colorForAccount(accountId: string): string | undefined {
  const account = AccountStore.accountForId(accountId);
  if (!account) return undefined;
  if (account.color) return account.color;
  return FALLBACK_COLORS[AccountStore.accountIds().indexOf(accountId) % FALLBACK_COLORS.length];
}

/** Nothing with a single account: there is nothing to tell apart. */
function useAccountColor(accountId: string) {
  return useStores([AccountStore], () => ({
    color: AccountStore.accounts().length > 1 ? colorForAccount(accountId) : undefined,
    title: AccountStore.accountForId(accountId)?.emailAddress ?? '',
  }));
}

/** A stroke in the account's colour, in front of a text. */
export function AccountColorBar({ accountId }: AccountColorProps) {
  const { color, title } = useAccountColor(accountId);
  if (!color) return <span />;
  return (
    <span
      title={title}
      style={{ height: '50%', paddingLeft: 4, borderLeft: `4px solid ${color}` }}
    />
  );
}
AccountColorBar.displayName = 'AccountColorBar';

/** A mark in the account's colour, which gets its shape where it is used. */
export function AccountColorRail({ accountId }: AccountColorProps) {
  const { color, title } = useAccountColor(accountId);
  return (
    <span className="account-rail" title={color ? title : ''} style={{ backgroundColor: color }} />
  );
}
AccountColorRail.displayName = 'AccountColorRail';
