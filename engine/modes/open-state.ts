import type { ClientInput } from '../line-protocol';
import { StateFile } from '../state-file';
import { stateTables } from '../state-tables';
import { tasksIn } from '../tasks/early-tasks';
import { StoredTasks } from '../tasks/stored-tasks';
import { stopRequest } from './stop-request';

/**
 * Waits for the account's former engine to end, which may take a minute, and stores what the client
 * has asked for meanwhile. null when this engine has to end itself by then: its tasks are worth the
 * wait all the same, since nobody else may have them any more.
 */
export async function openState(path: string, input: ClientInput): Promise<StateFile | null> {
  let isOver = false;
  const whenOver = new Promise<void>(resolve => {
    stopRequest.listen(resolve);
    void input.whenEnded.then(resolve);
  }).then(() => {
    isOver = true;
  });
  const opening = StateFile.open(path, stateTables);
  const state = await Promise.race([
    opening,
    whenOver.then(() => (tasksIn(input.unread).length > 0 ? opening : null)),
  ]);
  if (state) new StoredTasks(state).receive(tasksIn(input.unread));
  if (!isOver) return state;
  state?.close();
  return null;
}
