import { CanvasUtils } from 'quenby-exports';
import type { DragEvent } from 'react';
import type { ThreadListItem } from './thread-list-item';

/** Puts conversations into a drag. Folders read them there, and so can anybody else. */
export function dragThreads({ dataTransfer }: DragEvent, items: readonly ThreadListItem[]): void {
  const accountIds = accountIdsOf(items);
  const threadIds = items.map(({ id }) => id);
  dataTransfer.effectAllowed = 'move';
  dataTransfer.dropEffect = 'move';
  dataTransfer.setDragImage(CanvasUtils.canvasForDragging('threads', items.length), 10, 10);
  dataTransfer.setData('quenby-threads-data', JSON.stringify({ threadIds, accountIds }));
  // Until the drop only the types can be read, and a folder has to know whether it may take them.
  dataTransfer.setData(`quenby-accounts=${accountIds.join(',')}`, '1');
}

export function accountIdsOf(items: readonly ThreadListItem[]): string[] {
  return [...new Set(items.map(({ accountId }) => accountId))];
}
