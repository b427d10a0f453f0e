import type { DragEvent } from 'react';

const INDEX = 'editablelist-index';
/** Types of data are in lower case whatever they are given as, and so are the ids of lists. */
const LIST = 'editablelist-listid:';

/** Puts a row into a drag. */
export function dragRow({ dataTransfer }: DragEvent, index: number, listId: string): void {
  dataTransfer.setData(INDEX, `${index}`);
  dataTransfer.setData(LIST + listId, 'true');
  dataTransfer.effectAllowed = 'move';
  dataTransfer.dropEffect = 'move';
}

/** Before which row the drag would put its own; -1 for anything but a row of this list. */
export function insertionIndexFor(
  { dataTransfer, clientY }: DragEvent,
  rows: readonly Element[],
  listId: string,
): number {
  const origin = [...dataTransfer.types].find(type => type.startsWith(LIST));
  if (origin?.slice(LIST.length) !== listId) return -1;
  const next = rows.findIndex(row => {
    const { top, height } = row.getBoundingClientRect();
    return clientY <= top + height / 2;
  });
  return next === -1 ? rows.length : next;
}

/** Null for a drag without a row. */
export function draggedIndex({ dataTransfer }: DragEvent): number | null {
  const text = dataTransfer.getData(INDEX);
  return text ? Number(text) : null;
}
