import { installedChromium } from '../host/installed-chromium.mjs';

/**
 * Takes the place of the list that comes with Playwright, since only the last one counts: it holds what that
 * list keeps away from tests, and the suggestions below the address bar. Their two pages, which no test sees,
 * would cost as much as the browser's own start.
 */
const DISABLED_FEATURES = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // Questions of a page that is about to be closed, and requests that tests answer.
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  // What Chromium would ask its maker.
  'AimEnabled',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PreconnectToSearch',
];

/** How tests start the browser of this system for a page that needs none of our windows. */
export const installedBrowser = {
  executablePath: installedChromium(),
  args: [`--disable-features=${DISABLED_FEATURES.join()}`],
};
