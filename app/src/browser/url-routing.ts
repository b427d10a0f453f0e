import type { DesktopHost } from '../../../host/contract';
import type { NotificationService } from './desktop/notification-ipc';
import { mayAttach, offeredFiles } from './offered-files';
import { MAIN_WINDOW } from './window-kinds';
import type { WindowManager } from './window-manager';

interface LinkReceivers {
  readonly host: Pick<DesktopHost, 'dialogs' | 'files'>;
  readonly windowManager: Pick<WindowManager, 'get'>;
  readonly notificationService: Pick<NotificationService, 'handleWindowsToastXMLProtocolAction'>;
}

/**
 * Brings a link to where it is understood. Anybody can send us one, web pages included: what it
 * leads to must never do more than show something.
 */
export function routeUrl(url: string, receivers: LinkReceivers) {
  const { host: desktop, windowManager, notificationService } = receivers;
  let link: URL;
  try {
    link = new URL(url);
  } catch (error) {
    console.warn(`Ignoring URL - could not parse ${url}: ${(error as Error).message}`);
    return;
  }
  const main = windowManager.get(MAIN_WINDOW);
  if (!main) {
    console.log('Ignoring URL - main window is not available, user may not be authed.');
    return;
  }
  if (link.protocol === 'mailto:') {
    const paths = offeredFiles(link);
    if (paths.length === 0) {
      main.sendMessage('mailto', url);
      return;
    }
    // At the start of the program, the question would end up behind the window.
    main.waitForLoad(async () => {
      if (await mayAttach(desktop, paths)) main.sendMessage('mailto', url, paths);
    });
    return;
  }
  if (link.protocol !== 'quenby:') {
    console.log(`Ignoring unknown URL type: ${url}`);
    return;
  }
  // Of a scheme that is not the web's, the host keeps the case in which it was written.
  const host = link.host.toLowerCase();
  if (host.startsWith('notification-')) {
    notificationService.handleWindowsToastXMLProtocolAction(host, link.searchParams);
  } else if (host === 'open-inbox' || host === 'open-preferences') {
    main.showWhenLoaded();
    if (host === 'open-preferences') main.sendMessage('open-preferences');
  } else if (host === 'plugins') {
    main.sendMessage('changePluginStateFromUrl', url);
  } else if (host) {
    main.sendMessage('openThreadFromWeb', url);
  }
}
