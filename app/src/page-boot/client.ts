/** The client's bundle. Nothing in it runs before the page has chosen how its window begins. */
window.quenbyBootstraps = {
  'window-bootstrap': () => import('./window-bootstrap'),
  'secondary-window-bootstrap': () => import('./secondary-window-bootstrap'),
};
