/*
 * Fills the place of the list while there is nothing to show, and tells how to get notifications.
 * The two icons are put into the translated sentence where its placeholders are, so the sentence
 * is translated as a whole.
 */
import { localizedReactFragment } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import { TrackingIcon } from '../tracking-icon';
import { TrackingSettingsNote } from '../tracking-settings-note';

export function ActivityListEmptyState() {
  return (
    <div className="activity-list-empty">
      <RetinaImg name="activity-list-empty.png" mode={RetinaImg.Mode.ContentIsMask} />
      <div>
        {localizedReactFragment(
          'Enable read receipts %@ or link tracking %@ to see notifications here.',
          <TrackingIcon key="open" name="icon-activity-mailopen.png" />,
          <TrackingIcon key="link" name="icon-activity-linkopen.png" />,
        )}
        <TrackingSettingsNote />
      </div>
    </div>
  );
}
ActivityListEmptyState.displayName = 'ActivityListEmptyState';
