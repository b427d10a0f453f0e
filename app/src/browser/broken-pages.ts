import type { DesktopHost } from '../../../host/contract';
import { SUPPORT_EMAIL } from '../config/service-addresses';
import type { QuenbyWindow } from './quenby-window';

interface BrokenPageOptions {
  readonly host: Pick<DesktopHost, 'dialogs' | 'isQuitting'>;
  readonly devMode: boolean;
  /** The person waits no longer for a page that stands still. */
  givenUp(window: QuenbyWindow): void;
}

/** Asks the person what shall become of a page that stands still or has crashed. */
export function askAboutBrokenPage(
  window: QuenbyWindow,
  { host, devMode, givenUp }: BrokenPageOptions,
) {
  const { hostWindow } = window;
  const { dialogs } = host;
  let question: AbortController | null = null;
  // "Close" would end a window that works again.
  for (const event of ['responsive', 'page-gone', 'closed'] as const)
    hostWindow.on(event, () => question?.abort());

  hostWindow.on('unresponsive', async () => {
    // In a debugger it stands still on purpose.
    if (question || devMode) return;
    if (!window.isLoaded()) {
      // A page that boots is busy. Nothing in it can be lost yet, so it must not keep us from ending.
      if (host.isQuitting) window.destroy();
      return;
    }
    question = new AbortController();
    const { response } = await dialogs.messageBox(
      {
        type: 'warning',
        message: 'Quenby is not responding',
        detail: 'Would you like to force close it or keep waiting?',
        buttons: ['Close', 'Keep Waiting'],
        // It comes in the middle of a sentence, whose next blank must not throw the text away.
        defaultId: 1,
        cancelId: 1,
      },
      hostWindow,
      question.signal,
    );
    question = null;
    if (response === 0) givenUp(window);
  });

  hostWindow.on('page-gone', async reason => {
    // Without it no window could save a draft, and a system short of memory kills the largest first.
    if (window.neverClose) return window.reload();
    // Somebody may be in the middle of a sentence.
    if (reason === 'killed' && window.isForWriting) return window.reload();
    if (reason === 'killed') return window.destroy();
    const { response } = await dialogs.messageBox({
      type: 'warning',
      message: 'Quenby has crashed',
      ...(SUPPORT_EMAIL && { detail: `Please report this issue to us at ${SUPPORT_EMAIL}.` }),
      buttons: ['Close Window', 'Reload', 'Keep It Open'],
      cancelId: 2,
    });
    if (response === 0) window.destroy();
    if (response === 1) window.reload();
  });
}
