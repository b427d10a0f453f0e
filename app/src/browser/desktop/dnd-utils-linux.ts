import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { HostNotifications } from '../../../../host/contract';

const EXEC_TIMEOUT_MS = 2000;

interface DesktopSetting {
  /** Parts of the names by which such desktops call themselves. */
  readonly desktops: readonly string[];
  readonly command: readonly [string, ...string[]];
  /** What the command prints while the person wants quiet. */
  readonly quiet: RegExp;
}

const SETTINGS: readonly DesktopSetting[] = [
  {
    desktops: ['GNOME', 'UNITY', 'BUDGIE', 'PANTHEON'],
    command: ['gsettings', 'get', 'org.gnome.desktop.notifications', 'show-banners'],
    quiet: /^false$/,
  },
  {
    desktops: ['CINNAMON'],
    command: ['gsettings', 'get', 'org.cinnamon.desktop.notifications', 'display-notifications'],
    quiet: /^false$/,
  },
  {
    desktops: ['XFCE'],
    command: ['xfconf-query', '-c', 'xfce4-notifyd', '-p', '/do-not-disturb'],
    quiet: /^true$/i,
  },
];

/** The notification service knows best. Where it doesn't say, the desktop's own setting counts. */
export async function isQuietWantedOnLinux(
  notifications: Pick<HostNotifications, 'isInhibited'>,
  currentDesktop = process.env.XDG_CURRENT_DESKTOP ?? '',
): Promise<boolean> {
  const isInhibited = await notifications.isInhibited();
  if (isInhibited !== undefined) return isInhibited;
  const name = currentDesktop.toUpperCase();
  const setting = SETTINGS.find(({ desktops }) => desktops.some(part => name.includes(part)));
  if (!setting) return false;
  const [command, ...args] = setting.command;
  try {
    const { stdout } = await promisify(execFile)(command, args, { timeout: EXEC_TIMEOUT_MS });
    return setting.quiet.test(stdout.trim());
  } catch {
    return false; // a desktop without this setting
  }
}
