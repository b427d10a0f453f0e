import { localized } from 'quenby-exports';
import { ActivityMailboxPerspective } from './activity-mailbox-perspective';

export const ActivityAccountSidebarExtension = {
  name: 'Activity',
  sidebarItem: (accountIds: readonly string[]) => ({
    id: 'Activity',
    name: localized('Activity'),
    iconName: 'activity.png',
    perspective: new ActivityMailboxPerspective(accountIds),
  }),
};
