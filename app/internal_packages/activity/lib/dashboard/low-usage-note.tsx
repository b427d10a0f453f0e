import { localized, localizedReactFragment } from 'quenby-exports';
import { TrackingIcon } from '../tracking-icon';
import { TrackingSettingsNote } from '../tracking-settings-note';

/** For people who let the program watch over few of their messages. */
export function LowUsageNote({ percent }: { readonly percent: number }) {
  return (
    <div className="activity-note warning">
      {percent <= 1
        ? localized(
            'These features were not enabled on any of the messages you sent in this time period, so these numbers do not reflect all of your activity.',
          )
        : localizedReactFragment(
            'These features were only enabled on %@ of the messages you sent in this time period, so these numbers do not reflect all of your activity.',
            <strong key="usage">{percent}%</strong>,
          )}{' '}
      {localizedReactFragment(
        'To enable read receipts and link tracking on emails you send, click the %@ or link tracking %@ icons in the composer.',
        <TrackingIcon key="open" name="icon-activity-mailopen.png" />,
        <TrackingIcon key="link" name="icon-activity-linkopen.png" />,
      )}
      <TrackingSettingsNote />
    </div>
  );
}
