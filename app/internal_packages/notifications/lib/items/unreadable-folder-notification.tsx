/*
 * Joins three stores into one banner: the status store gives an account id and a path,
 * AccountStore the address, and CategoryStore the name that people know the folder by.
 */
import { Notification, useStores } from 'quenby-component-kit';
import { AccountStore, CategoryStore, OnlineStatusStore, localized } from 'quenby-exports';

/** Without it, the person would wait for mail that never comes. */
export function UnreadableFolderNotification() {
  const shown = useStores([OnlineStatusStore, AccountStore, CategoryStore], () => {
    const unreadable = OnlineStatusStore.unreadableFolder();
    const account = unreadable && AccountStore.accountForId(unreadable.accountId);
    // Holds both when no folder is unreadable and when its account is not found.
    if (!account) return undefined;
    const folders = CategoryStore.categories(account.id);
    const folder = folders.find(({ path }) => path === unreadable.path);
    // Without a matching category, the bare path stands in for the name.
    return { address: account.emailAddress, name: folder?.displayName ?? unreadable.path };
  });
  if (!shown) return null;
  return (
    <Notification
      priority="3"
      isDismissable
      icon="wendmoor-error.png"
      title={localized('The mail in "%@" cannot be read.', shown.name)}
      subtitle={shown.address}
    />
  );
}
UnreadableFolderNotification.displayName = 'UnreadableFolderNotification';
