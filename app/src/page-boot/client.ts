/** The client's bundle. Nothing in it runs before the page has chosen how its window begins. */
import type { BootstrapScript, LoadSettings } from '../environment/load-settings';

const beginnings: Readonly<Record<BootstrapScript, () => Promise<unknown>>> = {
  'window-bootstrap': () => import('./window-bootstrap'),
  'secondary-window-bootstrap': () => import('./secondary-window-bootstrap'),
};

const { bootstrapScript } = window.quenbyHost!.boot.loadSettings as unknown as LoadSettings;
// In here and not later: what has run by the end of a script, Chromium finds compiled at the next start.
window.quenbyStart = beginnings[bootstrapScript ?? 'secondary-window-bootstrap']();
window.quenbyStart.catch(() => {}); // told by whoever waits for it
