import { showHostMessageBoxes } from './platform/host-message-boxes';

/** Shows what kind of window this is. The client's own views will take this page's place. */
const host = window.quenbyHost!;

function show(settings: Readonly<Record<string, unknown>>) {
  document.body.textContent = String(settings.windowType);
  if (settings.windowKey) history.replaceState(null, '', `?window=${settings.windowKey}`);
  // Such a window waits for its page to have something to show.
  if (settings.hidden)
    for (const method of ['show', 'focus']) host.send('call-window-method', method);
}

showHostMessageBoxes();
show(host.boot.loadSettings);
host.on('load-settings-changed', settings => show(settings as Record<string, unknown>));
host.send('window-command', 'window:loaded');
