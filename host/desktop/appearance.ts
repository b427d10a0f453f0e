import { EventEmitter } from 'node:events';
import type { HostAppearance, HostAppearanceEvents } from '../contract';
import type { SessionBus } from '../session-bus';
import type { DesktopBus } from './desktop-bus';

const PORTAL = 'org.freedesktop.portal.Desktop';
const SETTINGS = {
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Settings',
};
const NAMESPACE = 'org.freedesktop.appearance';
const PREFERS_DARK = 1;
/** The bus may have to start the portal first. */
const ANSWER_LIMIT_MS = 10_000;

/** As the bus gives a value of any type. */
type Value = readonly [type: unknown, values: readonly [unknown]];

/** The colours that the person has chosen for the whole desktop, as its settings portal tells them. */
export class Appearance extends EventEmitter<HostAppearanceEvents> implements HostAppearance {
  accentColor: string | null = null;
  isDark = false;

  constructor(private readonly desktopBus: DesktopBus) {
    super();
    desktopBus.onConnect(bus => this.follow(bus));
  }

  private async follow(bus: SessionBus): Promise<void> {
    await bus.onSignal({ ...SETTINGS, member: 'SettingChanged' }, ({ body }) => {
      const [namespace, name, value] = body as [string, string, Value];
      if (namespace === NAMESPACE) this.take([[name, value]]);
    });
    await bus.onOwnerChange(PORTAL, hasOwner => {
      if (hasOwner) void this.read(bus);
    });
    await this.read(bus);
  }

  private async read(bus: SessionBus): Promise<void> {
    const all = { member: 'ReadAll', signature: 'as', body: [[NAMESPACE]] };
    try {
      const [namespaces] = await bus.call(
        { destination: PORTAL, ...SETTINGS, ...all },
        ANSWER_LIMIT_MS,
      );
      const settings = (namespaces as [string, [string, Value][]][]).flatMap(([, each]) => each);
      // Several services may answer. The desktop's own comes first, and has the last word.
      this.take(settings.reverse());
    } catch {
      this.desktopBus.lacks('portal that tells its colours');
    }
  }

  private take(settings: readonly [name: string, value: Value][]): void {
    for (const [name, [, [value]]] of settings) {
      if (name === 'color-scheme') this.isDark = value === PREFERS_DARK;
      if (name === 'accent-color') this.accentColor = colorOf(value as readonly number[]);
    }
    this.emit('change');
  }
}

/** Null for parts outside of 0 to 1, which stand for no colour. */
function colorOf(parts: readonly number[]): string | null {
  if (!parts.every(part => part >= 0 && part <= 1)) return null;
  return `#${Buffer.from(parts.map(part => Math.round(part * 255))).toString('hex')}`;
}
