/**
 * Whether the desktop is a Wayland session. Programs cannot keep a window out of sight there and
 * bring it forward later, so there is no spare window and every page is shown as soon as it loads.
 */
export function isWaylandSession(
  platform: string,
  environment: Readonly<Record<string, string | undefined>>,
): boolean {
  const { XDG_SESSION_TYPE, WAYLAND_DISPLAY } = environment;
  return platform === 'linux' && (XDG_SESSION_TYPE === 'wayland' || Boolean(WAYLAND_DISPLAY));
}
