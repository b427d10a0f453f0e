/*
 * Routes what pages ask for to the settings, the credentials and the windows of the host. Settings
 * and credential channels return a result, while the channels registered with hear return nothing
 * to the page. The handlers get the asking window as first argument, so that the code here, not
 * the page, decides which window is meant. A settings change runs through config and comes back
 * through its onChange listener, which passes it on to the other windows.
 */
import type { DesktopHost, HostWindow } from '../../../host/contract';
import type { WindowChange } from '../platform/application-requests';
import { ClientPages } from './client-pages';
import type { ConfigPersistenceManager } from './config-persistence-manager';
import type { CredentialStore } from './credential-store';
import { openPrintWindow } from './print-window';

interface PageServices {
  readonly config: ConfigPersistenceManager;
  readonly credentials: CredentialStore;
  /** A link that a page hands back to the program. */
  openUrl(url: string): void;
  relaunch(): void;
}

/** Gives all windows the same settings and secrets, and each the control of itself. */
export function answerPageRequests(host: DesktopHost, services: PageServices): void {
  const { config, credentials } = services;
  const pages = new ClientPages(host);
  // A function rather than a value, so that each reply reads settings and revision after the
  // change has been made.
  const now = () => ({ settings: config.settings, revision: config.revision });

  pages.answerNow('config:set-raw-value', (window, keyPath, value) => {
    // The window id marks where the change came from; the listener below skips that window, which
    // gets the new state as its reply.
    config.setRawValue(keyPath, value, window.id);
    return now();
  });
  pages.answerNow('config:set-settings', (window, { settings, revision }) => {
    // The page learns whether its settings were stored and gets the present ones either way, so it
    // can catch up after a refusal.
    const isStored = config.setSettings(settings, window.id, revision);
    return { isStored, now: now() };
  });
  config.onChange((settings, sourceId) => {
    for (const window of host.windows) {
      if (window.id !== sourceId) window.send('on-config-reloaded', settings, config.revision);
    }
  });
  pages.answer('credentials:read', () => credentials.read());
  pages.answer('credentials:change', (_window, change) => credentials.change(change));
  pages.answer('credentials:obstacle', () => credentials.obstacle());

  pages.hear('window:change', changeWindow);
  pages.hear('window:close', window => window.close());
  pages.hear('window:focus', window => window.focus());
  pages.hear('window:open-file-viewer', (_window, path, title) => {
    // Nobody waits for a result on this channel, so a failed load is logged here instead of
    // becoming an unhandled rejection.
    host.files.show(path, title).catch(error => {
      console.error('File viewer window failed to load:', error);
    });
  });
  pages.hear('window:open-print-window', (_window, pagePath, names) =>
    openPrintWindow(host, pagePath, names),
  );
  pages.hear('application:open-url', (_window, url) => services.openUrl(url));
  pages.hear('application:relaunch', () => services.relaunch());
}

/**
 * Applies the parts of a change that are given. Flags are compared with undefined because false is
 * a request too: { isMaximized: false } calls unmaximize, while {} touches nothing.
 */
function changeWindow(window: HostWindow, change: WindowChange) {
  const { bounds, minimumSize, isResizable, isMinimized, isMaximized, isFullScreen } = change;
  // Comes before the bounds, so that a smaller size is not measured against the former minimum.
  if (minimumSize) window.setMinimumSize(minimumSize.width, minimumSize.height);
  if (bounds) window.setBounds(bounds);
  if (isResizable !== undefined) window.setResizable(isResizable);
  if (isFullScreen !== undefined) window.setFullScreen(isFullScreen);
  if (isMaximized !== undefined) isMaximized ? window.maximize() : window.unmaximize();
  // Comes last, so { isMaximized: true, isMinimized: true } maximizes first and ends minimized.
  if (isMinimized !== undefined) isMinimized ? window.minimize() : window.restore();
}
