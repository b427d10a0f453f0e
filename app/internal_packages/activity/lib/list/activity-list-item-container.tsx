/*
 * Draws one group of actions as a row that leads to its conversation. The newest action supplies
 * the icon, the title, the time and the unseen mark, while the names come from the whole group. A
 * group of several also gets a triangle that unfolds the single actions, and each row remembers by
 * itself whether it is open.
 */
import { DateUtils, localized } from 'quenby-exports';
import { DisclosureTriangle, pressable, useWrittenDates } from 'quenby-component-kit';
import { useState, type SyntheticEvent } from 'react';
import type { ActivityAction } from '../activity-action';
import { ActivityEventStore } from '../activity-event-store';
import { configForPluginId } from '../plugin-helpers';
import { TrackingIcon } from '../tracking-icon';
import { nameOf, namesOf, type ActivityGroup } from './activity-groups';

/** What readers did with one message; each of them below, when there are several. */
export function ActivityListItemContainer({ group }: { readonly group: ActivityGroup }) {
  const [isCollapsed, setCollapsed] = useState(true);
  // A group is never empty, so there is a first action to take these from.
  const [head] = group;
  const { iconName, headline } = configForPluginId(head.pluginId);
  const toggle = (event: SyntheticEvent) => {
    // The triangle sits inside the pressable row. Without this, unfolding the group would also
    // open the conversation.
    event.stopPropagation();
    setCollapsed(!isCollapsed);
  };
  // The newest action speaks for the group: if it has been seen, the row is not marked. The store
  // is only read here, not listened to, so a redraw has to come from above.
  const isUnseen = ActivityEventStore.actionIsUnseen(head);
  return (
    <div
      className={`activity-list-item${isUnseen ? ' unread' : ''}`}
      {...pressable(() => void ActivityEventStore.focusThread(head.threadId))}
    >
      <div className="action-message">
        <TrackingIcon name={iconName} />
        {group.length > 1 ? (
          <DisclosureTriangle visible collapsed={isCollapsed} onCollapseToggled={toggle} />
        ) : (
          <div className="no-triangle" />
        )}
        <div className="names">{headline(namesOf(group))}</div>
        <Time action={head} />
      </div>
      <div className="title">{head.title || localized('(No Subject)')}</div>
      {group.length > 1 && (
        <div className={`all-actions${isCollapsed ? ' collapsed' : ''}`}>
          <div>
            {group.map((action, index) => (
              <div key={index} className="single-action">
                <div className="names">{nameOf(action)}</div>
                <Time action={action} />
              </div>
            ))}
          </div>
        </div>
      )}
    </div>
  );
}
ActivityListItemContainer.displayName = 'ActivityListItemContainer';

/**
 * The timestamp is in seconds, and a date wants milliseconds: 99 becomes 99,000.
 */
function Time({ action }: { readonly action: ActivityAction }) {
  useWrittenDates();
  return (
    <div className="time">
      <bdi>{DateUtils.shortTimeString(new Date(action.timestamp * 1000))}</bdi>
    </div>
  );
}
