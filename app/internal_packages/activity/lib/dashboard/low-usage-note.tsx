import { localizedReactFragment } from 'quenby-exports';
import { TrackingIcon } from '../tracking-icon';

/** For people who let the program watch over few of their messages. */
export function LowUsageNote({ percent }: { readonly percent: number }) {
  return (
    <div className="activity-note warning">
      {localizedReactFragment(
        'These features were %@ of the messages you sent in this time period, so these numbers do not reflect all of your activity. To enable read receipts and link tracking on emails you send, click the %@ or link tracking %@ icons in the composer.',
        <strong key="usage">
          {percent <= 1 ? 'not enabled on any' : `only enabled on ${percent}%`}
        </strong>,
        <TrackingIcon key="open" name="icon-activity-mailopen.png" />,
        <TrackingIcon key="link" name="icon-activity-linkopen.png" />,
      )}
    </div>
  );
}
