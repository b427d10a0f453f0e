import type { PageHost } from './host-page';

/** Settings name the systems that they are for by these words. */
export type PlatformName = 'darwin' | 'win32' | 'linux' | 'browser';

const DESKTOP_SYSTEMS: readonly unknown[] = ['darwin', 'win32', 'linux'];

/** The system that the client runs on; "browser" for the build that is a web page. */
export function getPlatform(): PlatformName {
  const { process } = globalThis as { process?: { platform?: unknown } };
  const name = hostOfWindow()?.boot.platform ?? process?.platform;
  return DESKTOP_SYSTEMS.includes(name) ? (name as PlatformName) : 'browser';
}

export function isMac(): boolean {
  return getPlatform() === 'darwin';
}

/** Whether the keyboard has the keys of a Mac. In a browser that says nothing more of the system. */
export function hasMacKeys(): boolean {
  return isMac() || (isBrowser() && /Mac|iP(hone|ad)/.test(navigator.platform));
}

export function isWindows(): boolean {
  return getPlatform() === 'win32';
}

export function isLinux(): boolean {
  return getPlatform() === 'linux';
}

export function isBrowser(): boolean {
  return getPlatform() === 'browser';
}

/** Undefined in the browser build, and outside of windows: in the main process and the engine. */
export function hostOfWindow(): PageHost | undefined {
  return globalThis.window?.quenbyHost;
}
