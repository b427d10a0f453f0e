/** What the inbox holds: nothing, read mail, unread mail, or mail that came while nobody looked. */
export type InboxState = 'Zero' | 'Full' | 'Full-UnreadItems' | 'Full-NewItems';

export interface TraySurroundings {
  readonly platform: string;
  readonly resourcePath: string;
  /** The setting `core.workspace.traySystemTheme`. */
  readonly theme?: string;
  /** The variable `XDG_CURRENT_DESKTOP`. */
  readonly currentDesktop?: string;
  /** Whether the system uses dark colours. */
  isDark(): boolean;
}

/** The file of the icon for the system's tray. */
export function trayImagePath(state: InboxState, surroundings: TraySurroundings): string {
  const { platform, resourcePath } = surroundings;
  const isPlain = state === 'Zero' || state === 'Full';
  const suffix =
    platform === 'darwin' ? (isPlain ? '-Template' : '') : hasDarkTray(surroundings) ? '-dark' : '';
  const folder = `${resourcePath}/internal_packages/system-tray/assets/${platform}`;
  return `${folder}/MenuItem-Inbox-${state}${suffix}.png`;
}

function hasDarkTray({ platform, theme, currentDesktop = '', isDark }: TraySurroundings): boolean {
  if (platform === 'linux') {
    if (theme === 'dark' || theme === 'light') return theme === 'dark';
    // Their panels are dark whatever the programs look like.
    if (/GNOME|UNITY/i.test(currentDesktop)) return true;
  }
  return isDark();
}
