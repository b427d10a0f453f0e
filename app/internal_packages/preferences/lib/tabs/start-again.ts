import { Platform } from 'quenby-exports';

/** For settings that are only read at the start. */
export function startAgain(): void {
  if (Platform.isBrowser()) {
    window.location.reload();
    return;
  }
  Platform.appBridge.relaunch();
  Platform.appBridge.quit();
}
