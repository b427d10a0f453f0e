import { showBrowserContextMenu, type MenuTemplate } from './context-menu';

export const menuBridge = {
  /** Opens a menu at the pointer and returns at once; the chosen item is run later. */
  popupTemplate(template: MenuTemplate): void {
    showBrowserContextMenu(template);
  },
};
