import { onHostNews, tellHost } from './host-requests';
import { showMessageBox } from './message-box';

/**
 * Shows what the main process wants to ask in this window. To be called once, early: until then it
 * asks in a small window of its own.
 */
export function showHostMessageBoxes(): void {
  const open = new Map<number, AbortController>();
  onHostNews('dialog:show-message-box', async (box, options) => {
    const withdrawal = new AbortController();
    open.set(box, withdrawal);
    tellHost('dialog:message-box-taken', box);
    const answer = await showMessageBox(options, withdrawal.signal);
    open.delete(box);
    if (!withdrawal.signal.aborted) tellHost('dialog:message-box-answered', box, answer);
  });
  onHostNews('dialog:withdraw-message-box', box => open.get(box)?.abort());
}
