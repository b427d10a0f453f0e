import { Platform, type SchemaNode } from 'quenby-exports';

/** Without the settings that mean nothing in this browser. */
export function notificationsSchemaFor(notifications: SchemaNode): SchemaNode {
  if (!Platform.isBrowser()) return notifications;
  const { enabledForRepeatedTrackingEvents: _, ...properties } = notifications.properties!;
  const { countBadge: _1, countBadgeAllAccounts: _2, ...withoutBadge } = properties;
  const canShowBadge = 'setAppBadge' in navigator;
  return { ...notifications, properties: canShowBadge ? properties : withoutBadge };
}
