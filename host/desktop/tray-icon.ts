import type { HostTrayIcon, TrayIconOptions } from '../contract';
import type { BusObject, SessionBus, Variant } from '../session-bus';
import type { DesktopBus } from './desktop-bus';
import { MENU_PATH, menuObject } from './tray-menu';
import { trayPictures, type TrayPicture } from './tray-picture';

const ITEM = 'org.kde.StatusNotifierItem';
const ITEM_PATH = '/StatusNotifierItem';
const WATCHER = 'org.kde.StatusNotifierWatcher';
const WATCHER_PATH = '/StatusNotifierWatcher';
const ANSWER_LIMIT_MS = 5000;

/** Our icon in the panel of the desktop. A panel that comes later, or again, gets it too. */
export class TrayIcon implements HostTrayIcon {
  /** Whether somebody keeps the list of icons. An answer that they gave before they went counts no more. */
  private hasKeeper = false;
  private hasPanel = false;
  private bus: SessionBus | null = null;
  private pictures: readonly TrayPicture[];
  private toolTip: string;

  constructor(
    private readonly desktopBus: DesktopBus,
    private readonly desktopName: string,
    private readonly options: TrayIconOptions,
  ) {
    this.pictures = trayPictures(options.imagePath);
    this.toolTip = options.toolTip;
    desktopBus.onConnect(bus => this.settle(bus));
  }

  get isShown(): boolean {
    return this.hasKeeper && this.hasPanel;
  }

  setImage(path: string): void {
    this.pictures = trayPictures(path);
    this.tell('NewIcon');
  }

  setToolTip(text: string): void {
    this.toolTip = text;
    this.tell('NewToolTip');
  }

  private async settle(bus: SessionBus): Promise<void> {
    this.bus = bus;
    void bus.ended.then(() => (this.hasKeeper = false));
    const name = `${ITEM}-${process.pid}-1`;
    bus.serve(ITEM_PATH, this.item());
    bus.serve(MENU_PATH, menuObject(this.options.menu));
    await bus.takeName(name);

    const register = async () => {
      await bus.call(watcherCall('RegisterStatusNotifierItem', 's', [name]), ANSWER_LIMIT_MS);
      await this.lookForPanel(bus);
    };
    const isLost = () => (this.hasPanel = false);
    let isTold = false;
    await bus.onOwnerChange(WATCHER, hasOwner => {
      isTold = true;
      this.hasKeeper = hasOwner;
      isLost();
      if (hasOwner) register().catch(isLost);
    });
    // Panels come and go while the one who keeps the list of icons stays.
    await bus.onSignal({ interface: WATCHER, path: WATCHER_PATH }, ({ member }) => {
      if (/^StatusNotifierHost/.test(member)) this.lookForPanel(bus).catch(isLost);
    });
    const isThere = await bus.hasOwner(WATCHER, ANSWER_LIMIT_MS);
    if (isTold) return; // by something newer than this answer
    this.hasKeeper = isThere;
    if (isThere) await register();
    else this.desktopBus.lacks('tray');
  }

  private async lookForPanel(bus: SessionBus): Promise<void> {
    const question = watcherCall('Get', 'ss', [WATCHER, 'IsStatusNotifierHostRegistered']);
    const [[, [isThere]]] = (await bus.call(
      { ...question, interface: 'org.freedesktop.DBus.Properties' },
      ANSWER_LIMIT_MS,
    )) as [[unknown, [boolean]]];
    this.hasPanel = isThere;
  }

  private item(): BusObject {
    const { clicked } = this.options;
    const nothing = { run: () => {} };
    return {
      [ITEM]: {
        properties: (): Record<string, Variant> => ({
          Category: ['s', 'Communications'],
          Id: ['s', this.desktopName.replace(/\.desktop$/, '')],
          Title: ['s', 'Quenby'],
          Status: ['s', 'Active'],
          WindowId: ['i', 0],
          IconName: ['s', ''],
          IconPixmap: ['a(iiay)', this.pictures],
          OverlayIconName: ['s', ''],
          AttentionIconName: ['s', ''],
          ToolTip: ['(sa(iiay)ss)', ['', [], this.toolTip, '']],
          ItemIsMenu: ['b', false],
          Menu: ['o', MENU_PATH],
        }),
        methods: {
          Activate: { run: () => clicked() },
          SecondaryActivate: nothing,
          ContextMenu: nothing,
          Scroll: nothing,
        },
      },
    };
  }

  private tell(member: string): void {
    this.bus?.signal({ path: ITEM_PATH, interface: ITEM, member });
  }
}

function watcherCall(member: string, signature: string, body: readonly unknown[]) {
  return {
    destination: WATCHER,
    path: WATCHER_PATH,
    interface: WATCHER,
    member,
    signature,
    body,
  };
}
