/*
 * Answers the messages by which pages act on windows. Calls by name go through tables of permitted
 * methods and reach the window that sent them. New windows, reloads and the end of account setup
 * go through the window manager, which keeps the client's own handle on each host window.
 * `answerWindowChannels` sets up the listeners; the tables and the list of options bound what a
 * page can ask for.
 */
import type { HostWindow } from '../../../host/contract';
import type { WindowOptions } from '../environment/load-settings';
import type { Application } from './application';
import { ClientPages } from './client-pages';
import { onFromQuenbyWindows } from './trusted-ipc';
import { MAIN_WINDOW, ONBOARDING_WINDOW } from './window-kinds';

type Methods = Readonly<Record<string, (window: HostWindow, ...args: any[]) => void>>;

const WINDOW_METHODS: Methods = {
  setPosition: (window, x, y) => window.setBounds({ x, y }),
  center: window => window.center(),
  focus: window => window.focus(),
  show: window => window.show(),
  hide: window => window.hide(),
  maximize: window => window.maximize(),
  minimize: window => window.minimize(),
  // The argument comes from a page unchecked, so a missing one counts as false.
  setFullScreen: (window, full) => window.setFullScreen(Boolean(full)),
};

const DEVELOPER_METHODS: Methods = {
  openDevTools: window => window.openDevTools(),
  toggleDevTools: window => window.toggleDevTools(),
};

/** All that a page may choose of a window that it opens. */
const OPTIONS_FOR_PAGES = [
  'title',
  'hidden',
  'windowKey',
  'windowType',
  'windowProps',
  'width',
  'height',
  'bounds',
] as const satisfies readonly (keyof WindowOptions)[];

/** What pages do with their own windows, and with new ones. */
export function answerWindowChannels({ host, windowManager, options }: Application) {
  const callMethods = (channel: string, methods: Methods) =>
    onFromQuenbyWindows(host, channel, (window, name, ...args) => {
      // Asks for own keys, since names such as `constructor` or `toString` are found on every
      // plain object and would be called too.
      if (Object.hasOwn(methods, name)) methods[name]!(window, ...args);
      else console.error(`${channel} - windows cannot call "${name}"`);
    });
  callMethods('call-window-method', WINDOW_METHODS);
  // Spreading `false` adds nothing, so outside a developer build `reload` is the one name known
  // here.
  callMethods('call-webcontents-method', {
    reload: window => windowManager.windowOf(window)?.reload(),
    ...(options.isDeveloperBuild && DEVELOPER_METHODS),
  });

  onFromQuenbyWindows(host, 'new-window', (_window, asked: WindowOptions) => {
    // `newWindow` throws for a key in use, so a second request has to end here. Without a key
    // nothing is looked up, and each request makes another window.
    const open = asked.windowKey && windowManager.get(asked.windowKey);
    if (open) {
      open.show();
      open.focus();
      return;
    }
    // What the page left out stays out: an `undefined` in its place would override the launcher's
    // defaults.
    const given = OPTIONS_FOR_PAGES.filter(name => name in asked);
    windowManager.newWindow(Object.fromEntries(given.map(name => [name, asked[name]])));
  });
  onFromQuenbyWindows(host, 'window-command', (window, command) => {
    if (command === 'window:loaded') windowManager.windowOf(window)?.pageLoaded();
  });
  onFromQuenbyWindows(host, 'resize-window', (window, { width, height }) =>
    window.setBounds({ width, height }),
  );
  const pages = new ClientPages(host);
  pages.hear('application:mail-is-leaving', () => windowManager.mailIsLeaving());
  pages.hear('application:mail-has-left', () => windowManager.mailHasLeft());
  onFromQuenbyWindows(host, 'account-setup-successful', () => {
    // Whoever has just set it up wants to see it, however the program was started.
    windowManager.ensureWindow(MAIN_WINDOW, { initializeInBackground: false });
    // Not before there is something else to see.
    windowManager
      .get(MAIN_WINDOW)!
      .waitForLoad(() => windowManager.get(ONBOARDING_WINDOW)?.close());
  });
}
