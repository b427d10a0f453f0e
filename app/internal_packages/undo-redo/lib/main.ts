import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { UndoRedoToast } from './undo-redo-toast';

export function activate(): void {
  if (!AppEnv.isMainWindow()) return;
  ComponentRegistry.register(UndoRedoToast, { location: WorkspaceStore.Sheet.Global!.Footer });
}

export function deactivate(): void {
  if (AppEnv.isMainWindow()) ComponentRegistry.unregister(UndoRedoToast);
}
