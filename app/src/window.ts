/** Shows what kind of window this is. The client's own views will take this page's place. */
const host = window.quenbyHost!;

function showType({ windowType }: Readonly<Record<string, unknown>>) {
  document.body.textContent = String(windowType);
}

showType(host.boot.loadSettings);
host.on('load-settings-changed', settings => showType(settings as Record<string, unknown>));
host.send('window-command', 'window:loaded');
