import type { AppBoot } from '../platform/app-boot';

/**
 * Shows why a window could not start. Uses the host alone, since any part of the client may be what
 * has failed.
 */
export function showBootFailure(error: unknown): void {
  const host = window.quenbyHost!;
  host.send('resize-window', { width: 800, height: 600 });
  host.send('call-window-method', 'center');
  host.send('call-window-method', 'show');
  const reason = (error as Partial<Error> | null)?.stack ?? String(error);
  console.error(reason);
  if ((host.boot.app as unknown as AppBoot).developerToolsAvailable) {
    host.send('call-webcontents-method', 'openDevTools');
  } else {
    document.body.replaceChildren(...failureScreen(reason));
  }
}

function failureScreen(reason: string): HTMLElement[] {
  document.body.style.cssText = 'margin: 32px; font: 14px system-ui, sans-serif; color: #222';
  const heading = document.createElement('h1');
  heading.textContent = 'Quenby failed to start.';
  // The window has no menu yet, and no shortcuts for it.
  const copy = document.createElement('button');
  copy.textContent = 'Copy to Clipboard';
  copy.onclick = async () => {
    await window.quenbyHost!.invoke('clipboard:write-text', reason);
    copy.textContent = 'Copied';
  };
  const text = document.createElement('pre');
  text.textContent = reason;
  text.style.cssText = 'white-space: pre-wrap; user-select: text';
  return [heading, copy, text];
}
