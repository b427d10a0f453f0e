import { Actions, WorkspaceStore } from 'quenby-exports';
import { ThemePicker } from './theme-picker';

let command: { dispose(): void } | undefined;

export function activate(): void {
  command = AppEnv.commands.add(document.body, 'window:launch-theme-picker', () => {
    // Over the mailbox one sees best what a theme is like.
    WorkspaceStore.popToRootSheet();
    Actions.openModal({ component: <ThemePicker />, height: 390, width: 250 });
  });
}

export function deactivate(): void {
  command?.dispose();
}
