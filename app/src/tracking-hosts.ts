import { FORMER_WEB_DOMAIN, TRACKING_HOSTS } from './config/service-addresses';

/** The product's former name still stands in old mail. */
const LEGACY_TRACKING_HOSTS = [FORMER_WEB_DOMAIN];

/** Hosts whose pictures and links tell who has read a message that was sent with the client. */
function allTrackingHosts(): string[] {
  const { development, staging, production } = TRACKING_HOSTS;
  return [development, staging, production, ...LEGACY_TRACKING_HOSTS];
}

/** Whatever environment the client itself runs in. */
function isTrackingHost(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const { host } = new URL(url);
  return allTrackingHosts().some(tracking => host === tracking || host.endsWith(`.${tracking}`));
}

export const TrackingHosts = {
  TRACKING_HOSTS_BY_ENV: TRACKING_HOSTS,
  LEGACY_TRACKING_HOSTS,
  allTrackingHosts,
  isTrackingHost,
};
