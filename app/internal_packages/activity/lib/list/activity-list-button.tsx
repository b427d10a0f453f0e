/*
 * Draws the toolbar button with the number of unseen actions and opens the list below it when
 * pressed. The place of the button is measured at the press, so the list appears where the button
 * is then.
 */
import { Actions, localized } from 'quenby-exports';
import { RetinaImg, pressable, useStores } from 'quenby-component-kit';
import { ActivityEventStore } from '../activity-event-store';
import { ActivityList } from './activity-list';

/** Says how much the person has not seen yet, and opens the list. */
export function ActivityListButton() {
  // Read again whenever the store announces a change. At 0 the badge, the highlight and the number
  // in the spoken label all go away.
  const unread = useStores([ActivityEventStore], () => ActivityEventStore.unreadCount());
  return (
    <div
      className={`btn btn-toolbar activity-list-button${unread ? ' has-unread' : ''}`}
      style={{ order: 100 }}
      title={localized('View activity')}
      aria-label={unread ? localized('View activity (%@)', unread) : localized('View activity')}
      {...pressable(({ currentTarget }) =>
        Actions.openPopover(<ActivityList />, {
          originRect: currentTarget.getBoundingClientRect(),
          direction: 'down',
        }),
      )}
    >
      <RetinaImg name="icon-toolbar-activity.png" mode={RetinaImg.Mode.ContentIsMask} />
      {unread !== 0 && <div className="unread-count">{unread}</div>}
    </div>
  );
}
ActivityListButton.displayName = 'ActivityListButton';
ActivityListButton.containerRequired = false;
