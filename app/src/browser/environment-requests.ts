/*
 * Gathers what a window is given at its start and answers what it asks for later. The facts are
 * read from the application at each call, while the handlers are registered on its host and look
 * up windows, packages and styles when a page asks. Some handlers exist in development mode only.
 */
import type { AppBoot } from '../platform/app-boot';
import type { Application } from './application';
import { ClientPages } from './client-pages';
import { shippedKeymaps, userKeymap } from './keymap-files';
import { scrollsNaturally } from './scroll-direction';
import { sourcePosition } from './source-positions';
import { MAIN_WINDOW } from './window-kinds';

/** What a window learns of its packages and keymaps before any of its code runs. */
export function environmentFacts(
  application: Application,
): Omit<AppBoot, 'config' | 'languages' | 'firstQueries' | 'keptEntries'> {
  const { userPackages, styles, options, systemAccentWatcher } = application;
  // The return type leaves out four parts of AppBoot, which the caller has to add. Reading the
  // person's keymap also creates the file when it is missing.
  return {
    developerToolsAvailable: options.isDeveloperBuild,
    keymaps: shippedKeymaps(options.resourcePath),
    userKeymap: userKeymap(options.configDirPath),
    userPackages: userPackages.all(),
    styles: styles.bootStyles(application),
    firstAnswers: { 'get-system-dark-mode-sync': systemAccentWatcher.getDarkMode() },
  };
}

/** What a window needs later to keep its packages and its errors in order. */
export function answerEnvironment({
  host,
  windowManager,
  userPackages,
  styles,
  options,
}: Application) {
  styles.answer(host);
  const pages = new ClientPages(host);
  pages.answer('packages:list', () => userPackages.all());
  // A function, because the main window may be another one, or none, by the time a page asks.
  const mainWindow = () => windowManager.get(MAIN_WINDOW);
  pages.answer('main-window:message-box', (_window, box) =>
    host.dialogs.messageBox(box, mainWindow()?.hostWindow),
  );
  // Belongs to the focused window, else to the main one; with neither, the box gets no window.
  pages.answer('front-window:message-box', (_window, box) =>
    host.dialogs.messageBox(box, (windowManager.focusedWindow() ?? mainWindow())?.hostWindow),
  );
  pages.answer('system:scrolls-naturally', scrollsNaturally);
  if (!options.devMode) return;
  pages.answer('developer:source-position', (_window, place) =>
    sourcePosition(place, userPackages, options.resourcePath),
  );
}
