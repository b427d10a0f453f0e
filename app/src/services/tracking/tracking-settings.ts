import type {} from '../../global/app-env';
import type { Message } from '../../flux/models/message';
import { isBrowser } from '../../platform/current-platform';
import { identityOfPage } from '../hosted-service/stored-identity';

/** Each is also the name of its package, and of what that keeps on a message. */
export const OPEN_TRACKING_ID = 'open-tracking';
export const LINK_TRACKING_ID = 'link-tracking';

/** The setting that allows each kind of tracking. */
export const TRACKING_SETTING: Readonly<Record<string, string>> = {
  [OPEN_TRACKING_ID]: 'core.composing.readReceipts',
  [LINK_TRACKING_ID]: 'core.composing.linkTracking',
};

export function trackingEnabled(pluginId: string): boolean {
  const setting = settingOf(pluginId);
  return setting !== undefined && AppEnv.config.get(setting) === true;
}

/** The hosted service counts for people who are signed in there. */
export function hasTrackingIdentity(): boolean {
  if (!isBrowser()) return Boolean(AppEnv.config.get('identity'));
  return identityOfPage() !== null;
}

export function trackingAvailable(pluginId: string): boolean {
  return trackingEnabled(pluginId) && hasTrackingIdentity();
}

/** Whether the sender will hear when the draft is read. */
export function draftHasTracking(draft: Message | null | undefined): boolean {
  if (!draft || draft.plaintext) return false;
  return Object.keys(TRACKING_SETTING).some(
    pluginId => draft.metadataForPluginId(pluginId) !== null && trackingAvailable(pluginId),
  );
}

/** Whoever had a package's button on before there were settings for it keeps it. */
export function migrateTrackingSetting(pluginId: string): void {
  const setting = settingOf(pluginId);
  if (setting === undefined) return;
  // The setting's own default would look like a choice of the person.
  const chosen = setting
    .split('.')
    .reduce<any>((values, name) => values?.[name], AppEnv.config.getRawValues());
  if (chosen !== undefined && chosen !== null) return;
  if (AppEnv.config.get(`plugins.${pluginId}.defaultOn`) === true) AppEnv.config.set(setting, true);
}

function settingOf(pluginId: string): string | undefined {
  return Object.hasOwn(TRACKING_SETTING, pluginId) ? TRACKING_SETTING[pluginId] : undefined;
}
