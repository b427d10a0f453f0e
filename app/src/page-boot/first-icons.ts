/**
 * The drawings that the main window shows first, by their names. One that is missing here only appears a
 * little later. Masks are loaded in another way, and would otherwise be fetched once more.
 */
export const FIRST_ICONS = {
  pictures: ['searchloupe', 'dropdown-chevron', 'account-switcher-dropdown'],
  masks: [
    ...'toolbar-compose windows-menu-icon window-close window-minimize'.split(' '),
    ...'window-maximize inbox unread starred drafts icon-sidebar-addcategory'.split(' '),
    ...'icon-thread-disclosure icon-composer-attachment'.split(' '),
  ],
};

/** Only what somebody holds stays drawn. */
const held: HTMLImageElement[] = [];

/**
 * Chromium builds a page for each drawing. It does so while the client's code is on its way, and not when
 * mail waits to be shown.
 */
export function drawFirstIcons(): void {
  for (const name of FIRST_ICONS.pictures) draw(name, null);
  for (const name of FIRST_ICONS.masks) draw(name, 'anonymous');
}

function draw(name: string, crossOrigin: HTMLImageElement['crossOrigin']): void {
  const image = new Image();
  image.crossOrigin = crossOrigin;
  image.src = `images/icons/${name}.svg`;
  held.push(image);
}
