import { Platform } from 'quenby-exports';
import { migrateDisabledCalendarsKey } from './core/disabled-calendars';

let workspace: typeof import('./calendar-workspace') | undefined;

export async function activate(): Promise<void> {
  migrateDisabledCalendarsKey();
  if (!Platform.isBrowser() && AppEnv.getWindowType() !== 'calendar') return;
  // Not above: the main window needs only the styles, and would list its mail later for the rest.
  workspace = await import('./calendar-workspace');
  workspace.open();
}

export function deactivate(): void {
  workspace?.close();
}
