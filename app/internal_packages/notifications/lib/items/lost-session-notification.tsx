/*
 * Shows a banner while LostSessionStore reports the session as lost. Its button sends the command
 * for adding an account, so signing in again takes the same way as a new account.
 */
import { Notification, useStores } from 'quenby-component-kit';
import { IdentityStore, KestovaMailboxes, Platform, localized } from 'quenby-exports';

/** The mail goes on for a while, and nobody would notice what no longer follows them. */
export function LostSessionNotification() {
  // Only isLost is read, but a change in IdentityStore has it asked again too.
  const isLost = useStores([KestovaMailboxes.LostSessionStore, IdentityStore], () =>
    KestovaMailboxes.LostSessionStore.isLost(),
  );
  if (!isLost) return null;
  const signIn = () => Platform.ipcBridge.send('command', 'application:add-account');
  return (
    <Notification
      priority="3"
      isDismissable
      icon="wendmoor-error.png"
      title={localized('You are signed out of Kestova on this computer.')}
      subtitle={localized(
        'Sign in with Kestova to keep groups and settings in step with your other devices.',
      )}
      actions={[{ label: localized('Sign in with Kestova'), fn: signIn }]}
    />
  );
}
LostSessionNotification.displayName = 'LostSessionNotification';
