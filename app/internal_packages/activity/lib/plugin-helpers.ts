import { Tracking, localized } from 'quenby-exports';

export const { OPEN_TRACKING_ID, LINK_TRACKING_ID } = Tracking;

const PLUGINS = {
  [OPEN_TRACKING_ID]: () => ({
    name: 'open',
    verb: localized('open'),
    predicate: localized('Opened').toLocaleLowerCase(),
    iconName: 'icon-activity-mailopen.png',
    // People open a message again and again.
    notificationInterval: 600_000,
  }),
  [LINK_TRACKING_ID]: () => ({
    name: 'link',
    verb: localized('click'),
    predicate: localized('Clicked').toLocaleLowerCase(),
    iconName: 'icon-activity-linkopen.png',
    notificationInterval: 10_000,
  }),
};

export type TrackingPluginId = keyof typeof PLUGINS;

/** How to speak of what one of the two plug-ins has recorded. */
export function configForPluginId(id: TrackingPluginId) {
  return PLUGINS[id]();
}
