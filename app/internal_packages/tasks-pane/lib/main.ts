import { Actions, ComponentRegistry, Platform, WorkspaceStore } from 'quenby-exports';
import { AddToTasksButton } from './add-to-tasks-button';
import { TasksView } from './tasks-view';

export function activate(): void {
  const isTasksWindow = AppEnv.getWindowType() === 'tasks';
  if (isTasksWindow || Platform.isBrowser()) {
    WorkspaceStore.defineSheet('Tasks', { root: true }, { list: ['TasksCenter'] });
    ComponentRegistry.register(TasksView, {
      location: WorkspaceStore.Location.TasksCenter,
      modes: ['list'],
    });
  }
  if (isTasksWindow) Actions.selectRootSheet(WorkspaceStore.Sheet.Tasks!);
  else ComponentRegistry.register(AddToTasksButton, { role: 'ThreadActionsToolbarButton' });
}

export function deactivate(): void {
  ComponentRegistry.unregister(TasksView);
  ComponentRegistry.unregister(AddToTasksButton);
}
