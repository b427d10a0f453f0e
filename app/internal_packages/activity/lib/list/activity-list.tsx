/*
 * Shows the actions held by ActivityEventStore, divided by groupsOf into one item container per
 * group, with a link below that opens the activity perspective. A change in the store renders the
 * list again through useStores, and unmounting it announces through markViewed that it was closed.
 */
import { Actions, FocusedPerspectiveStore, localized } from 'quenby-exports';
import { RetinaImg, ScrollRegion, pressable, useStores } from 'quenby-component-kit';
import { useEffect } from 'react';
import { ActivityEventStore } from '../activity-event-store';
import { ActivityMailboxPerspective } from '../activity-mailbox-perspective';
import { markViewed } from '../mark-viewed';
import { groupsOf } from './activity-groups';
import { ActivityListEmptyState } from './activity-list-empty-state';
import { ActivityListItemContainer } from './activity-list-item-container';

/** The newest of what readers did. Whoever closes it has seen everything. */
export function ActivityList() {
  const actions = useStores([ActivityEventStore], () => ActivityEventStore.actions());
  // The effect itself does nothing; its cleanup calls markViewed. The empty dependency list holds
  // that back until unmounting, as otherwise each render after new actions would count as closing
  // the list.
  useEffect(() => () => markViewed(), []);

  if (actions.length === 0) {
    return (
      <div className="activity-list-container empty" tabIndex={-1}>
        <ActivityListEmptyState />
      </div>
    );
  }
  return (
    <div className="activity-list-container" tabIndex={-1}>
      <ScrollRegion className="activity-list">
        {groupsOf(actions).map(group => {
          // By its oldest action, since new ones come in above.
          const { messageId, pluginId, timestamp } = group.at(-1)!;
          const key = `${messageId} ${pluginId} ${timestamp}`;
          return <ActivityListItemContainer key={key} group={group} />;
        })}
      </ScrollRegion>
      <div className="activity-view-link" {...pressable(showActivityView)}>
        {localized('Activity View')}
        <RetinaImg name="activity-drill-down-arrow.png" mode={RetinaImg.Mode.ContentIsMask} />
      </div>
    </div>
  );
}
ActivityList.displayName = 'ActivityList';

function showActivityView() {
  // activeElement may be null, in which case there is nothing to blur.
  (document.activeElement as HTMLElement | null)?.blur();
  // Read at the moment of the press, so the perspective covers the accounts the sidebar has then.
  const accountIds = FocusedPerspectiveStore.sidebarAccountIds();
  Actions.focusMailboxPerspective(new ActivityMailboxPerspective(accountIds));
}
