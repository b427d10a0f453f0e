import { onHostNews, tellHost } from './host-requests';
import { showMessageBox } from './message-box';

/**
 * Shows what the main process wants to ask in this window. To be called once, early: until then it
 * asks in a small window of its own.
 */
export function showHostMessageBoxes(): void {
  onHostNews('dialog:show-message-box', async (box, options, deadline) => {
    if (Date.now() > deadline) return;
    tellHost('dialog:message-box-taken', box);
    tellHost('dialog:message-box-answered', box, await showMessageBox(options));
  });
}
