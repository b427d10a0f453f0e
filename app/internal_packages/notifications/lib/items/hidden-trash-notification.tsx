/*
 * Looks for an account whose categories show that Gmail hides its trash, and tells how to change
 * that. Both stores are followed, so the banner goes once the categories no longer show it.
 */
import { Notification, useStores } from 'quenby-component-kit';
import { AccountStore, CategoryStore, isGmailTrashHidden, localized } from 'quenby-exports';

/** Without it, people would believe that what they have deleted is gone. */
export function HiddenTrashNotification() {
  // Names the first such account only; once that is mended, the next takes its place.
  const account = useStores([AccountStore, CategoryStore], () =>
    AccountStore.accounts().find(({ id }) => isGmailTrashHidden(CategoryStore.categories(id))),
  );
  if (!account) return null;
  return (
    <Notification
      priority="2"
      isDismissable
      isPermanentlyDismissable
      displayName="HiddenTrashNotification"
      icon="wendmoor-error.png"
      title={localized(
        'Gmail hides its trash from mail programs, so what you delete stays in "All Mail". Switch on "Show in IMAP" for the trash in Gmail\'s settings, under "Labels".',
      )}
      subtitle={account.emailAddress}
    />
  );
}
HiddenTrashNotification.displayName = 'HiddenTrashNotification';
