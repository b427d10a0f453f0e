import { SystemTrayIconStore } from './system-tray-icon-store';

let store: SystemTrayIconStore | undefined;

export function activate(): void {
  store = new SystemTrayIconStore();
  store.activate();
}

export function deactivate(): void {
  store?.deactivate();
  store = undefined;
}
