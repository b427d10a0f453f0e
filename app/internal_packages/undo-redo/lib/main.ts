import { ComponentRegistry, WorkspaceStore } from 'quenby-exports';
import { UndoRedoToast } from './undo-redo-toast';

/** The address book has a window of its own, where a key deletes a contact everywhere. */
const hasToast = () => AppEnv.isMainWindow() || AppEnv.getWindowType() === 'contacts';

export function activate(): void {
  if (!hasToast()) return;
  ComponentRegistry.register(UndoRedoToast, { location: WorkspaceStore.Sheet.Global!.Footer });
}

export function deactivate(): void {
  if (hasToast()) ComponentRegistry.unregister(UndoRedoToast);
}
