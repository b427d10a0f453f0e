/*
 * Keeps the wording, icon and notification interval of the two kinds of tracking, and hands them
 * out by plug-in id through configForPluginId.
 */
import { Tracking, localized } from 'quenby-exports';

export const { OPEN_TRACKING_ID, LINK_TRACKING_ID } = Tracking;

/**
 * The entries are functions so that localized runs when a configuration is asked for, not when the
 * module loads. Opens have an interval sixty times that of clicks, 600,000 against 10,000.
 */
const PLUGINS = {
  [OPEN_TRACKING_ID]: () => ({
    name: 'open',
    title: localized('New open'),
    headline: (names: string) => localized('%@ opened:', names),
    announcement: (name: string, subject: string) =>
      localized('%@ recently opened %@', name, subject),
    iconName: 'icon-activity-mailopen.png',
    // People open a message again and again.
    notificationInterval: 600_000,
  }),
  [LINK_TRACKING_ID]: () => ({
    name: 'link',
    title: localized('New click'),
    headline: (names: string) => localized('%@ clicked:', names),
    announcement: (name: string, subject: string) =>
      localized('%@ recently clicked %@', name, subject),
    iconName: 'icon-activity-linkopen.png',
    notificationInterval: 10_000,
  }),
};

export type TrackingPluginId = keyof typeof PLUGINS;

/** How to speak of what one of the two plug-ins has recorded. */
export function configForPluginId(id: TrackingPluginId) {
  return PLUGINS[id]();
}
