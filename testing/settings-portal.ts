import { SessionBus, type Variant } from '../host/session-bus';

const SETTINGS = 'org.freedesktop.portal.Settings';
const PATH = '/org/freedesktop/portal/desktop';
/** Chromium asks for its version before it believes that there is a portal. */
const FILE_CHOOSER = 'org.freedesktop.portal.FileChooser';
const APPEARANCE = 'org.freedesktop.appearance';

/** In place of the service by which a desktop tells its settings. */
export interface SettingsPortal {
  /** The parts of the accent colour are red, green and blue, from 0 to 1. */
  change(settings: { isDark?: boolean; accentColor?: readonly number[] }): void;
  stop(): void;
}

export async function startSettingsPortal(busAddress: string): Promise<SettingsPortal> {
  const bus = await SessionBus.connect(busAddress);
  const settings = new Map<string, Variant>();
  /** Of a second service, which knows nothing of this desktop. */
  const others: [string, Variant][] = [['color-scheme', ['u', 0]]];
  bus.serve(PATH, {
    [FILE_CHOOSER]: { properties: (): Record<string, Variant> => ({ version: ['u', 1] }) },
    [SETTINGS]: {
      methods: {
        ReadAll: {
          answer: 'a{sa{sv}}',
          run: () => [[[...settings], others].map(group => [APPEARANCE, group])],
        },
      },
    },
  });
  const set = (name: string, value: Variant) => {
    settings.set(name, value);
    const body = [APPEARANCE, name, value];
    const signal = { interface: SETTINGS, path: PATH, member: 'SettingChanged' };
    bus.signal({ ...signal, signature: 'ssv', body });
  };
  await bus.takeName('org.freedesktop.portal.Desktop');
  return {
    change({ isDark, accentColor }) {
      if (isDark !== undefined) set('color-scheme', ['u', isDark ? 1 : 0]);
      if (accentColor) set('accent-color', ['(ddd)', accentColor]);
    },
    stop: () => bus.close(),
  };
}
