import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { UndoRedoToast } from './undo-redo-toast';

/** These have windows of their own, where one press deletes something everywhere. */
const hasToast = () =>
  AppEnv.isMainWindow() || ['contacts', 'tasks'].includes(AppEnv.getWindowType());

export function activate(): void {
  if (!hasToast()) return;
  ComponentRegistry.register(UndoRedoToast, { location: WorkspaceStore.Sheet.Global!.Footer });
}

export function deactivate(): void {
  if (hasToast()) ComponentRegistry.unregister(UndoRedoToast);
}
