/*
 * Carries messages between windows by way of the main process. A rebroadcast goes out with its
 * sender named as the exception, while an action for the main window goes there alone. A task also
 * travels to the main window, and the asker is remembered under the task's id until the result has
 * been handed back.
 */
import type { HostWindow } from '../../../host/contract';
import type { EngineLineName } from '../platform/host-requests';
import type { Application } from './application';
import { onFromQuenbyWindows } from './trusted-ipc';
import { MAIN_WINDOW } from './window-kinds';

/** What windows tell each other. */
export function relayBetweenWindows({ host, windowManager }: Application) {
  const mainWindow = () => windowManager.get(MAIN_WINDOW)?.hostWindow;

  onFromQuenbyWindows(
    host,
    'drovan-bridge-rebroadcast-to-all',
    (except, said: string | EngineLineName) => {
      // Text is passed on as it stands. A name is exchanged at the engines for the line itself,
      // and nothing is sent when that yields no line.
      const line = typeof said === 'string' ? said : host.engines.takeLine(said);
      if (line) windowManager.sendToAllWindows('drovan-bridge-message', { except }, line);
    },
  );
  onFromQuenbyWindows(host, 'action-bridge-rebroadcast-to-all', (except, ...args) =>
    windowManager.sendToAllWindows('action-bridge-message', { except }, ...args),
  );
  onFromQuenbyWindows(host, 'action-bridge-rebroadcast-to-default', (sender, ...args) => {
    const main = mainWindow();
    // The main window does not get its own action back.
    if (main !== sender) main?.send('action-bridge-message', ...args);
  });

  const askers = new Map<string, HostWindow>();
  onFromQuenbyWindows(host, 'run-in-window', (sender, task: { taskId: string; window: string }) => {
    askers.set(task.taskId, sender);
    if (task.window !== 'main') throw new Error("We don't support running in that window");
    mainWindow()?.send('run-in-window', task);
  });
  onFromQuenbyWindows(host, 'remote-run-results', (_window, result: { taskId: string }) => {
    askers.get(result.taskId)?.send('remote-run-results', result);
    askers.delete(result.taskId);
  });
}
