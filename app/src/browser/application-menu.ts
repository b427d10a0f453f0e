/*
 * Keeps one menu for the whole program and builds it anew from the template of the window that
 * counts as focused. A window's template arrives through `update`, gets its accelerators and click
 * handlers there, and is stored per window. When it becomes the active one, a rebuild clones it,
 * adds the version and the open windows, and only then publishes it as `menu`. Visibility,
 * checkmarks and enabled state are set afterwards on the published items, so the stored templates
 * never carry them. Until a window's template takes over, a small built-in one serves.
 */
import type { HostWindow } from '../../../host/contract';
import type { MenuItem } from '../../menus/menu-item';
import { deepClone } from '../flux/models/utils/deep-clone';
import { isEqual } from '../flux/models/utils/equality';
import { localized } from '../intl';
import { acceleratorForCommand, type KeystrokesByCommand } from './accelerators';
import type { AutoUpdateManager, UpdateState } from './updates/autoupdate-manager';
import type { QuenbyWindow } from './quenby-window';
import { MAIN_WINDOW, CONTACTS_WINDOW } from './window-kinds';

/** An item as the menu has it, with what happens when it is chosen. */
export interface BuiltMenuItem extends MenuItem {
  /**
   * Narrowed from the parent type, so that nested items can carry `click` and `metadata` too.
   */
  submenu?: BuiltMenuItem[];
  metadata?: { windowSpecific?: boolean };
  click?(): void;
}

export interface ApplicationMenuOptions {
  readonly version: string;
  readonly devMode: boolean;
  readonly developerToolsAvailable: boolean;
  readonly autoUpdateManager: AutoUpdateManager;
  getOpenWindows(): readonly QuenbyWindow[];
  sendCommand(command: string, args: unknown): void;
  quit(): void;
}

/**
 * Several states share a label: both `idle` and `error` offer "Check for Updates". A state that is
 * not listed here yields undefined, which matches no label and so hides all three update items.
 */
const ITEM_OF_UPDATE_STATE: Partial<Record<UpdateState, string>> = {
  idle: 'Check for Updates',
  error: 'Check for Updates',
  'no-update-available': 'Check for Updates',
  checking: 'Downloading Update',
  downloading: 'Downloading Update',
  'update-available': 'Restart and Install Update',
};

/**
 * The menu of the whole program. It is that of the window that last had the focus, completed by what
 * only the main process knows: its version, the other windows, the state of updates.
 */
export class ApplicationMenu {
  /**
   * Each rebuild puts a new array here, so a reference taken earlier goes stale.
   */
  menu: BuiltMenuItem[] = [];
  private readonly windowTemplates = new WeakMap<HostWindow, BuiltMenuItem[]>();
  /**
   * Stays as it was set, with the placeholder "VERSION" and without the window list; rebuilds work
   * on a clone of it.
   */
  private activeTemplate: BuiltMenuItem[] = [];
  private lastFocusedWindow: HostWindow | null = null;

  constructor(private readonly options: ApplicationMenuOptions) {
    // This already rebuilds once, so `getOpenWindows` must be callable now. The application
    // answers with an empty list while it has no window manager.
    this.setActiveTemplate(this.defaultTemplate());
    options.autoUpdateManager.on('state-changed', state => this.updateAutoupdateMenuItem(state));
  }

  /** A window's menu and shortcuts, as they are now. */
  update(window: HostWindow, template: MenuItem[], keystrokesByCommand: KeystrokesByCommand) {
    // Changes the given items in place, so what is stored below already has its accelerators and
    // click handlers.
    this.translateTemplate(template, keystrokesByCommand);
    this.windowTemplates.set(window, template);
    // The template of any other window just waits in the map until that window is turned to.
    if (window === this.lastFocusedWindow) this.setActiveTemplate(template);
  }

  addWindow({ hostWindow }: QuenbyWindow) {
    // The first window counts as focused before any focus event, so its template is taken as soon
    // as it arrives.
    this.lastFocusedWindow ??= hostWindow;
    const turnedTo = () => {
      this.lastFocusedWindow = hostWindow;
      // A window that has not sent a template yet leaves the previous menu standing.
      const template = this.windowTemplates.get(hostWindow);
      if (template) this.setActiveTemplate(template);
    };
    const turnings = ['focus', 'enter-full-screen', 'leave-full-screen'] as const;
    for (const turning of turnings) hostWindow.on(turning, turnedTo);
    hostWindow.once('closed', () => {
      // With null here, the next window that is added takes the place. The active template stays,
      // so there is still a menu when no window is left.
      if (this.lastFocusedWindow === hostWindow) this.lastFocusedWindow = null;
      this.windowTemplates.delete(hostWindow);
      for (const turning of turnings) hostWindow.off(turning, turnedTo);
      this.rebuildMenuWithActiveTemplate();
    });
    this.rebuildMenuWithActiveTemplate();
    this.enableWindowSpecificItems(true);
  }

  private setActiveTemplate(template: BuiltMenuItem[]) {
    // Compared with the plain template and not with `menu`, which would always differ by what the
    // rebuild has added.
    if (isEqual(template, this.activeTemplate)) return;
    this.activeTemplate = template;
    this.rebuildMenuWithActiveTemplate();
  }

  private rebuildMenuWithActiveTemplate() {
    // The steps below rename and insert items. Without the clone, the window list would grow with
    // each rebuild and "VERSION" would be found only once.
    const menu = deepClone(this.activeTemplate);
    this.extendTemplateWithVersion(menu);
    this.extendTemplateWithWindowMenu(menu);
    // Must come before the three updates below, since they look up their items in `this.menu`.
    this.menu = menu;
    this.updateAutoupdateMenuItem(this.options.autoUpdateManager.getState());
    this.updateFullscreenMenuItem(this.lastFocusedWindow?.state.isFullScreen ?? false);
    this.updateDevModeItem();
  }

  private translateTemplate(items: BuiltMenuItem[], keystrokesByCommand: KeystrokesByCommand) {
    for (const item of items) {
      item.metadata ??= {};
      const { command } = item;
      if (command) {
        item.accelerator = acceleratorForCommand(command, keystrokesByCommand);
        item.click = () => this.options.sendCommand(command, item.args);
        // For example, `application:quit` stays usable without a window, while a command with any
        // other prefix is marked as belonging to one.
        if (!command.startsWith('application:')) item.metadata.windowSpecific = true;
      }
      if (item.submenu) this.translateTemplate(item.submenu, keystrokesByCommand);
    }
  }

  private extendTemplateWithVersion(menu: BuiltMenuItem[]) {
    const item = flattened(menu).find(({ label }) => label === 'VERSION');
    if (item) item.label = `Version ${this.options.version}`;
  }

  private extendTemplateWithWindowMenu(menu: BuiltMenuItem[]) {
    const items = menu.find(({ label }) => label === localized('Window'))?.submenu;
    // Stays -1 both when there is no Window menu and when it has no marker, so one check covers
    // both.
    const index = items?.findIndex(({ id }) => id === 'window-list-separator') ?? -1;
    if (index === -1) return;
    const windows = this.options
      .getOpenWindows()
      .filter(({ windowType }) => windowType !== MAIN_WINDOW && windowType !== CONTACTS_WINDOW)
      .map(window => ({
        label: window.loadSettings().title || 'Window',
        click() {
          window.show();
          window.focus();
        },
      }));
    // Goes in front of the marker: at index 4 with two windows, the new separator lands at 4, the
    // windows at 5 and 6, and the marker moves to 7.
    items!.splice(index, 0, { type: 'separator' }, ...windows);
  }

  private updateAutoupdateMenuItem(state: UpdateState) {
    const labels = ['Check for Updates', 'Downloading Update', 'Restart and Install Update'];
    const items = labels.map(label => this.itemLabelled(label));
    // All three items or none: the built-in template has only the first, which therefore stays
    // visible in every state.
    if (items.includes(undefined)) return;
    const shown = ITEM_OF_UPDATE_STATE[state];
    for (const [index, label] of labels.entries()) items[index]!.visible = label === shown;
  }

  private updateFullscreenMenuItem(isFullScreen: boolean) {
    const [enter, exit] = ['Enter Full Screen', 'Exit Full Screen'].map(label =>
      this.itemLabelled(label),
    );
    if (!enter || !exit) return;
    enter.visible = !isFullScreen;
    exit.visible = isFullScreen;
  }

  private updateDevModeItem() {
    const item = flattened(this.menu).find(({ command }) => command === 'application:toggle-dev');
    if (item) item.checked = this.options.devMode;
  }

  private enableWindowSpecificItems(enabled: boolean) {
    for (const item of flattened(this.menu)) {
      if (item.metadata?.windowSpecific) item.enabled = enabled;
    }
  }

  private itemLabelled(text: string): BuiltMenuItem | undefined {
    // Compared in the interface language, so the template's labels must come from the same
    // translation.
    const label = localized(text);
    return flattened(this.menu).find(item => item.label === label);
  }

  /** Until a window has sent its own. */
  private defaultTemplate(): BuiltMenuItem[] {
    const { getOpenWindows, developerToolsAvailable, quit } = this.options;
    // Looked up at each click, not when the menu is built; without a focused window the click does
    // nothing.
    const focused = () => getOpenWindows().find(window => window.isFocused());
    const submenu: BuiltMenuItem[] = [
      { label: localized('Check for Updates') },
      {
        label: localized('Reload'),
        accelerator: 'CmdOrCtrl+R',
        click: () => focused()?.reload(),
      },
      {
        label: localized('Close Window'),
        accelerator: 'CmdOrCtrl+Shift+W',
        click: () => focused()?.close(),
      },
      {
        label: localized('Toggle Dev Tools'),
        accelerator: 'CmdOrCtrl+Alt+I',
        click: () => focused()?.toggleDevTools(),
      },
      { label: localized('Quit'), accelerator: 'CmdOrCtrl+Q', click: quit },
    ];
    // Index 3 is "Toggle Dev Tools", so this number must follow any change in the order above.
    if (!developerToolsAvailable) submenu.splice(3, 1);
    return [{ label: 'Quenby', submenu }];
  }
}

/** Every item before those of its own menu. */
function flattened(items: readonly BuiltMenuItem[]): BuiltMenuItem[] {
  // Searches with `find` thus meet a parent before its children.
  return items.flatMap(item => [item, ...flattened(item.submenu ?? [])]);
}
