import type { TaskJSON } from '../../engine/model-json';

const PREFIX = 'service-';

/** The id of a task that no client has asked for. The same key gives the same id, and runs once. */
export function ownTaskId(key: string): string {
  return `${PREFIX}${key}`;
}

export function isOwnTask({ id }: Pick<TaskJSON, 'id'>): boolean {
  return id.startsWith(PREFIX);
}
