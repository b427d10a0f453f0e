/** The client behind the sign-in. Its stores read their settings while this loads. */
import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { QuenbyAppBar } from '../src/components/quenby-app-bar';
import { rootURLForServer } from '../src/config/service-root';
import type { BrowserAppEnv } from '../src/environment/browser/browser-app-env';
import { storedFlavour } from '../src/environment/browser/browser-themes';
import { AccountStore } from '../src/flux/stores/account-store';
import { rememberWaitingFiles } from '../src/flux/stores/attachments/waiting-files';
import { DatabaseStore } from '../src/flux/stores/database-store';
import { installHub } from '../src/global/hub';
import { isRTL } from '../src/intl';
import { startCompactLayout } from '../src/services/browser-compact-layout';
import { startAccountStreams } from '../src/services/replica/account-streams';
import { startBrowserTaskBridge } from '../src/services/replica/task-bridge';
import { startSettingsSync } from '../src/services/settings-sync';
import { SheetContainer } from '../src/sheets/sheet-container';
import { frameStylesheetHref } from '../src/theme-stylesheet';
import { bootElement } from './boot-card';
import { startBuildWatcher } from './build-watcher';
import { fetchIcons } from './fetch-icons';
import { followMailboxes } from './mailbox-watcher';
import { leaveViewsByGoingBack } from './open-views';
import { followComposeRequest, followThreadRequests } from './page-requests';
import { disableWebPush, enableWebPush, initWebPush } from './web-push';

/** Message frames take their styles from the sheet with this name, as on the desktop. */
const FRAME_SHEET = 'static/style/email-frame.less';

const LONGEST_WAIT_FOR_SETTINGS_MS = 4000;

/** Resolves when the workspace is to be seen. */
export async function showWorkspace(environment: BrowserAppEnv): Promise<void> {
  const appearance = settingsFromElsewhere().then(() =>
    Promise.all([environment.themes.loadStylesheet(), loadEmailFrameStyles()]),
  );
  await Promise.all([DatabaseStore.opening, rememberWaitingFiles()]);
  // Drafts from an earlier visit may have to be delivered at once.
  attempt('task bridge', startBrowserTaskBridge);
  // Conversations come while the features around them start, which leaves no time to ask for them.
  await startMail();
  await appearance;
  environment.themes.onDidChangeActiveThemes(() => void loadEmailFrameStyles());
  environment.packages.activateAll();
  environment.bootComplete = true;

  startCompactLayout();
  const appBar = document.createElement('div');
  appBar.id = 'quenby-app-bar-host';
  createRoot(appBar).render(createElement(QuenbyAppBar));
  const workspace = document.createElement('quenby-workspace');
  Object.assign(workspace, { id: 'sheet-container', className: 'sheet-container', tabIndex: -1 });
  createRoot(workspace).render(createElement(SheetContainer));
  const app = bootElement('app');
  if (isRTL) app.dir = 'rtl';
  app.append(appBar, workspace);
  bootElement('boot').hidden = true;
}

/** What goes on behind the workspace. None of it may keep the others from starting. */
export function startServices(): void {
  attempt('mailto intent', followComposeRequest);
  attempt('build watcher', startBuildWatcher);
  attempt('thread requests', followThreadRequests);
  attempt('push', startPush);
  attempt('icons', () => {
    fetchIcons().catch(error => console.warn('[quenby] not all icons are here:', error));
  });
  // After the others, which change the page's address.
  attempt('back button', leaveViewsByGoingBack);
}

/** The person first sees their own look and layout, unless the service takes too long. */
function settingsFromElsewhere(): Promise<void> {
  const settings = startSettingsSync().catch(error =>
    console.error('[quenby] settings sync failed to start:', error),
  );
  const limit = new Promise<void>(resolve => setTimeout(resolve, LONGEST_WAIT_FOR_SETTINGS_MS));
  return Promise.race([settings, limit]);
}

async function startMail(): Promise<void> {
  const webDb = DatabaseStore._webDb!;
  const accounts = AccountStore.accounts();
  const accountIds = accounts.map(({ id }) => id);
  const streams = await startAccountStreams(webDb, accountIds);
  followMailboxes(streams);
  // For whoever looks for a fault, in the browser's console. The preferences use it as well.
  const api = rootURLForServer('identity');
  const handle = { streams, accounts, api, webDb, persistent: webDb.persistent };
  const push = { enablePush: enableWebPush, disablePush: disableWebPush };
  Object.assign(window, { __quenby: { ...handle, ...push } });
}

function startPush() {
  const setting = 'core.notifications.enabled';
  void initWebPush(AppEnv.config.get(setting) !== false);
  AppEnv.config.onDidChange(setting, ({ newValue }) => {
    void (newValue === false ? disableWebPush() : enableWebPush());
  });
}

function attempt(name: string, start: () => void) {
  try {
    start();
  } catch (error) {
    console.error(`[quenby] ${name} failed:`, error);
  }
}

async function loadEmailFrameStyles(): Promise<void> {
  const response = await fetch(frameStylesheetHref(storedFlavour())).catch(() => null);
  const css = response?.ok ? await response.text() : '';
  AppEnv.styles.addStyleSheet(css, { sourcePath: FRAME_SHEET, priority: -1 });
}

require('quenby-observables');
installHub(require('quenby-exports'));
