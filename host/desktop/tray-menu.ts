import type { TrayMenuItem } from '../contract';
import type { BusInterface, BusObject, Variant } from '../session-bus';

export const MENU_PATH = '/MenuBar';

const ROOT = 0;
const VERSION = 3;
/** The menu never changes. */
const REVISION = 1;
const WITH_PROPERTIES = '(ia{sv}av)';

type Properties = readonly [name: string, value: Variant][];

/** The icon's menu, which the panel draws. It knows the items by their place, from 1 on. */
export function menuObject(items: readonly TrayMenuItem[]): BusObject {
  const all = items.map((_item, index) => index + 1);
  const propertiesOf = (id: number): Properties =>
    id === ROOT ? [['children-display', ['s', 'submenu']]] : propertiesOfItem(items[id - 1]);
  const chosen = (id: number, event: string) => {
    const item = items[id - 1];
    if (event === 'clicked' && item && item !== 'separator') item.click();
  };

  const menu: BusInterface = {
    properties: () => ({
      Version: ['u', VERSION],
      TextDirection: ['s', 'ltr'],
      Status: ['s', 'normal'],
      IconThemePath: ['as', []],
    }),
    methods: {
      GetLayout: {
        answer: `u${WITH_PROPERTIES}`,
        run: (parent: number) => {
          const children = all.map(id => [WITH_PROPERTIES, [id, propertiesOf(id), []]]);
          return [REVISION, [parent, propertiesOf(parent), parent === ROOT ? children : []]];
        },
      },
      GetGroupProperties: {
        answer: 'a(ia{sv})',
        run: (ids: readonly number[]) => [
          (ids.length > 0 ? ids : [ROOT, ...all]).map(id => [id, propertiesOf(id)]),
        ],
      },
      GetProperty: {
        answer: 'v',
        run: (id: number, name: string) => {
          const property = propertiesOf(id).find(([key]) => key === name);
          if (!property) throw new Error(`Menu item ${id} has no "${name}"`);
          return [property[1]];
        },
      },
      Event: { run: chosen },
      EventGroup: {
        answer: 'ai',
        run: (events: readonly [number, string][]) => {
          for (const [id, event] of events) chosen(id, event);
          return [[]];
        },
      },
      AboutToShow: { answer: 'b', run: () => [false] },
      AboutToShowGroup: { answer: 'aiai', run: () => [[], []] },
    },
  };
  return { 'com.canonical.dbusmenu': menu };
}

function propertiesOfItem(item: TrayMenuItem | undefined): Properties {
  if (!item) return [];
  if (item === 'separator') return [['type', ['s', 'separator']]];
  // One underscore would mark a key.
  return [['label', ['s', item.label.replaceAll('_', '__')]]];
}
