import { HAS_HOSTED_SERVICE, Platform, type SchemaNode } from 'quenby-exports';

/** The hosted service brings back snoozed mail, and counts who opens a message. Without one they do nothing. */
const NEED_SERVICE = ['unsnoozeToTop', 'enabledForRepeatedTrackingEvents'];
const BADGE = ['countBadge', 'countBadgeAllAccounts'];

/** Without the settings that mean nothing here. */
export function notificationsSchemaFor(notifications: SchemaNode): SchemaNode {
  const hidden = [
    ...(HAS_HOSTED_SERVICE ? [] : NEED_SERVICE),
    ...(Platform.isBrowser() ? ['enabledForRepeatedTrackingEvents'] : []),
    ...(Platform.isBrowser() && !('setAppBadge' in navigator) ? BADGE : []),
  ];
  const shown = Object.entries(notifications.properties!).filter(([key]) => !hidden.includes(key));
  return { ...notifications, properties: Object.fromEntries(shown) };
}
