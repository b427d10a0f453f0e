import type { DesktopHost } from '../../../host/contract';
import { SUPPORT_EMAIL } from '../service-addresses';
import type { QuenbyWindow } from './quenby-window';

/** Asks the person what shall become of a page that stands still or has crashed. */
export function askAboutBrokenPage(
  window: QuenbyWindow,
  host: Pick<DesktopHost, 'dialogs' | 'isQuitting'>,
  devMode: boolean,
) {
  const { hostWindow } = window;
  const { dialogs } = host;
  let isAsking = false;

  hostWindow.on('unresponsive', async () => {
    // In a debugger it stands still on purpose.
    if (isAsking || devMode) return;
    if (!window.isLoaded()) {
      // A page that boots is busy. Nothing in it can be lost yet, so it must not keep us from ending.
      if (host.isQuitting) window.destroy();
      return;
    }
    isAsking = true;
    const { response } = await dialogs.messageBox(
      {
        type: 'warning',
        message: 'Quenby is not responding',
        detail: 'Would you like to force close it or keep waiting?',
        buttons: ['Close', 'Keep Waiting'],
        cancelId: 1,
      },
      hostWindow,
    );
    isAsking = false;
    if (response === 0) window.destroy();
  });

  hostWindow.on('page-gone', async reason => {
    if (reason === 'killed') return window.destroy();
    if (window.neverClose) return window.reload();
    const { response } = await dialogs.messageBox({
      type: 'warning',
      message: 'Quenby has crashed',
      detail: `Please report this issue to us at ${SUPPORT_EMAIL}.`,
      buttons: ['Close Window', 'Reload', 'Keep It Open'],
      cancelId: 2,
    });
    if (response === 0) window.destroy();
    if (response === 1) window.reload();
  });
}
