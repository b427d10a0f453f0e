import type { EngineRequest } from '../line-protocol';
import type { TaskJSON } from '../model-json';

/** The tasks in lines that nobody has acted on, without those that were taken back again. */
export function tasksIn(lines: readonly string[]): TaskJSON[] {
  const tasks = new Map<string, TaskJSON>();
  for (const line of lines) {
    const message = readMessage(line);
    if (message?.type === 'queue-task') tasks.set(message.task.id, message.task);
    if (message?.type === 'cancel-task') tasks.delete(message.taskId);
  }
  return [...tasks.values()];
}

function readMessage(line: string): EngineRequest | undefined {
  try {
    return JSON.parse(line) as EngineRequest;
  } catch {
    return undefined;
  }
}
