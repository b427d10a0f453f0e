/*
 * Serves the watcher object on a session bus, so that a program can register its tray icon there,
 * and then acts as the panel that uses the icon. Registered bus names are kept in order, and
 * whatever is read, clicked or chosen goes to the first of them. Until one has registered, these
 * calls reject.
 */
import { SessionBus, type BusCall, type Variant } from '../host/session-bus';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const ITEM = 'org.kde.StatusNotifierItem';
const MENU = 'com.canonical.dbusmenu';
const LIMIT_MS = 5000;

/** In place of a desktop's panel with a tray. */
export interface Tray {
  /** How many icons it has. */
  readonly size: number;
  /** A property of the first icon, as it is now. */
  read(property: string): Promise<any>;
  click(): Promise<void>;
  /** The icon's menu; separators have no text. */
  menu(): Promise<string[]>;
  choose(label: string): Promise<void>;
  stop(): void;
}

export async function startTray(busAddress: string): Promise<Tray> {
  const bus = await SessionBus.connect(busAddress);
  const icons: string[] = [];
  bus.serve('/StatusNotifierWatcher', {
    [WATCHER]: {
      properties: (): Record<string, Variant> => ({ IsStatusNotifierHostRegistered: ['b', true] }),
      methods: { RegisterStatusNotifierItem: { run: (name: string) => void icons.push(name) } },
    },
  });
  // The object is served before the name is taken, so a program that waits for the name can
  // register at once.
  await bus.takeName(WATCHER);

  const ask = (call: Omit<BusCall, 'destination'>) => {
    if (!icons[0]) throw new Error('The tray is empty');
    return bus.call({ destination: icons[0], ...call }, LIMIT_MS);
  };
  const item = { path: '/StatusNotifierItem', interface: ITEM };
  const read = async (property: string) => {
    const get = { ...item, interface: 'org.freedesktop.DBus.Properties', member: 'Get' };
    // The reply is a list of results, here one variant: a signature and a list with the value.
    // From [['o', ['/Menu']]] this takes '/Menu'.
    const [[, [value]]] = (await ask({ ...get, signature: 'ss', body: [ITEM, property] })) as any;
    return value;
  };
  const menu = async () => ({ path: (await read('Menu')) as string, interface: MENU });
  const entries = async (): Promise<[id: number, label: string][]> => {
    const layout = { member: 'GetLayout', signature: 'iias', body: [0, -1, []] };
    const [, [, , children]] = (await ask({ ...(await menu()), ...layout })) as any;
    // Each child is a variant around id, properties and its own children, which are ignored, so
    // entries of submenus don't appear. A label property like ['label', ['s', ['Quit']]] gives
    // 'Quit'.
    return children.map(([, [[id, properties]]]: any) => {
      const label = properties.find(([name]: [string]) => name === 'label');
      return [id, label?.[1][1][0] ?? ''];
    });
  };
  return {
    get size() {
      return icons.length;
    },
    read,
    async click() {
      await ask({ ...item, member: 'Activate', signature: 'ii', body: [0, 0] });
    },
    menu: async () => (await entries()).map(([, label]) => label),
    async choose(wanted) {
      // The layout is fetched anew for each choice, so the id is a current one. An unknown label
      // makes the promise reject.
      const [id] = (await entries()).find(([, label]) => label === wanted)!;
      const body = [id, 'clicked', ['s', ''], 0];
      await ask({ ...(await menu()), member: 'Event', signature: 'isvu', body });
    },
    stop: () => bus.close(),
  };
}
