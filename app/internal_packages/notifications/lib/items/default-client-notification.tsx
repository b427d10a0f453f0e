/*
 * Shows an offer with two buttons while the config holds no answer and this program is not known
 * to open mailto links. Both buttons store true under the same key, and the subscription to that
 * key then takes the banner down. "Yes" also registers the program, and tellFailure deals with an
 * error from that.
 */
import { Notification } from 'quenby-component-kit';
import { DefaultClientHelper, Platform, localized } from 'quenby-exports';
import { useEffect, useState } from 'react';

/** Once the person has answered, the offer is only made in the preferences. */
const ANSWERED = 'mailto.prompted-about-default';

/** Offers to open the mail links of other programs. */
export function DefaultClientNotification() {
  const isAnswered = useIsAnswered();
  const isOther = useIsOtherClientDefault();
  if (isAnswered || !isOther) return null;
  const answer = () => AppEnv.config.set(ANSWERED, true);
  const accept = () => {
    new DefaultClientHelper().registerForURLScheme('mailto', tellFailure);
    // Stored without waiting for the outcome, so a failed registration does not bring the offer
    // back.
    answer();
  };
  return (
    <Notification
      priority="1"
      icon="wendmoor-defaultclient.png"
      title={localized('Would you like to make Quenby your default mail client?')}
      actions={[
        { label: localized('Yes'), fn: accept },
        { label: localized('No'), fn: answer },
      ]}
    />
  );
}
DefaultClientNotification.displayName = 'DefaultClientNotification';

function useIsAnswered(): boolean {
  const [isAnswered, setAnswered] = useState(() => AppEnv.config.get(ANSWERED) === true);
  useEffect(() => {
    // Follows the key and not the click, so a change made elsewhere counts too.
    const subscription = AppEnv.config.onDidChange(ANSWERED, ({ newValue }) =>
      setAnswered(newValue === true),
    );
    return () => subscription.dispose();
  }, []);
  return isAnswered;
}

/** False until the system has answered. An error counts as another program. */
function useIsOtherClientDefault(): boolean {
  const [isOther, setOther] = useState(false);
  useEffect(() => {
    // The answer may come after the banner has been removed, and must not set its state then.
    let isShown = true;
    new DefaultClientHelper().isRegisteredForURLScheme('mailto', answer => {
      if (isShown) setOther(answer !== true);
    });
    return () => void (isShown = false);
  }, []);
  return isOther;
}

function tellFailure(error: Error | null) {
  if (!error) return;
  // Matches a text such as "xdg-mime: not found", where installing a package helps. For other
  // errors the person sees no box.
  if (!/xdg-mime.*not found/.test(error.message)) {
    AppEnv.reportError(error);
    return;
  }
  void Platform.dialogBridge.showMessageBox({
    type: 'error',
    buttons: [localized('OK')],
    cancelId: 0,
    message: localized('Could not set as default mail client'),
    detail: localized(
      'Quenby could not find the xdg-mime utility. Please install the xdg-utils package using your system package manager (e.g. apt install xdg-utils) and try again from Preferences > General.',
    ),
  });
}
