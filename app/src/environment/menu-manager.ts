import type { MenuItem } from '../../menus/menu-item';
import { platformMenu } from '../../menus/platform-menu';
import { deepClone } from '../flux/models/utils/deep-clone';
import type { KeystrokesByCommand } from '../keymaps/key-bindings';
import { forEachMenuItem, merge, unmerge } from '../menu-helpers';
import { hostOfWindow } from '../platform/current-platform';
import { ipcBridge } from '../platform/ipc';
import { Disposable } from '../utils/disposable';
import { Emitter } from '../utils/emitter';
import { developerToolsAvailable } from './developer-tools';

/** Menus have no room for sequences, and single letters would look like access keys. */
const FOR_MENUS = /command|ctrl|alt|mod|f\d+/;

/** The packages behind what opens elsewhere: without them there would be nothing to see. */
const PACKAGE_BEHIND: Readonly<Record<string, string>> = {
  'application:open-preferences': 'preferences',
  'application:show-calendar': 'main-calendar',
  'application:show-contacts': 'contacts',
  'application:show-tasks': 'tasks-pane',
};

/** This window's menu: that of the platform, with what the packages add. The main process shows it. */
export class MenuManager {
  template: MenuItem[] = [];
  private readonly emitter = new Emitter<{ 'did-update': [] }>();
  private isUpdating = false;

  constructor() {
    this.loadBaseItems();
    AppEnv.keymaps.onDidReloadKeymap(() => this.update());
    AppEnv.commands.onRegistedCommandsChanged(() => this.update());
  }

  add(items: readonly MenuItem[]): Disposable {
    for (const item of items) this.merge(this.template, deepClone(item));
    this.update();
    return new Disposable(() => this.remove(items));
  }

  remove(items: readonly MenuItem[]): void {
    for (const item of items) this.unmerge(this.template, item);
    this.update();
  }

  /** Shows the changes with the next frame, together with all others until then. */
  update(): void {
    if (this.isUpdating) return;
    this.isUpdating = true;
    requestAnimationFrame(() => {
      this.isUpdating = false;
      forEachMenuItem(this.template, markWhetherUsable);
      this.sendToBrowserProcess(this.template, AppEnv.keymaps.getBindingsForAllCommands());
      this.emitter.emit('did-update');
    });
  }

  onDidUpdate(callback: () => void): Disposable {
    return new Disposable(this.emitter.on('did-update', callback));
  }

  loadBaseItems(): void {
    const { platform } = hostOfWindow()!.boot;
    const developerTools = developerToolsAvailable();
    this.add(platformMenu({ platform, developerToolsAvailable: developerTools }));
  }

  merge(menu: MenuItem[], item: MenuItem): void {
    merge(menu, item);
  }

  unmerge(menu: MenuItem[], item: MenuItem): void {
    unmerge(menu, item);
  }

  /** The keystrokes that a menu can show, of commands that have any. */
  filterMultipleKeystroke(keystrokes: KeystrokesByCommand = {}): KeystrokesByCommand {
    const entries = Object.entries(keystrokes).map(
      ([command, all]) =>
        [command, all.filter(each => !each.includes(' ') && FOR_MENUS.test(each))] as const,
    );
    return Object.fromEntries(entries.filter(([, shown]) => shown.length > 0));
  }

  sendToBrowserProcess(template: readonly MenuItem[], keystrokes: KeystrokesByCommand): void {
    ipcBridge.send('update-application-menu', template, this.filterMultipleKeystroke(keystrokes));
  }
}

/** Whether anybody in this window acts on the item, or on anything in its menu. */
function markWhetherUsable(item: MenuItem) {
  if (item.command && !item.command.startsWith('application:')) {
    item.enabled = AppEnv.commands.listenerCountForCommand(item.command) > 0;
  }
  if (item.submenu) item.enabled = item.submenu.some(child => child.enabled !== false);
  if (item.hideWhenDisabled) item.visible = item.enabled;
  const needed = PACKAGE_BEHIND[item.command ?? ''];
  if (needed) item.visible = AppEnv.packages.getPackageNamed(needed) !== undefined;
}
