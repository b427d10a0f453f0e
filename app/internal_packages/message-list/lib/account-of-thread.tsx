import { AccountColorRail, useStores } from 'quenby-component-kit';
import { AccountStore, FocusedPerspectiveStore } from 'quenby-exports';

/** Tells in whose mailbox a conversation lies, while the list shows several: others may have a copy of it. */
export function AccountOfThread({ accountId }: { readonly accountId: string }) {
  const label = useStores([AccountStore, FocusedPerspectiveStore], () =>
    FocusedPerspectiveStore.current().accountIds.length > 1
      ? AccountStore.accountForId(accountId)?.label
      : undefined,
  );
  if (!label) return null;
  return (
    <span className="account-of-thread">
      <AccountColorRail accountId={accountId} />
      <bdi>{label}</bdi>
    </span>
  );
}
