import { ChangeFolderTask, type Task, type Thread } from 'quenby-exports';

interface Selection<Row> {
  items(): readonly Row[];
  remove(items: readonly Row[]): void;
}

/**
 * In a search, or under another label, what is archived keeps its row. Ticked as before, it would be thrown away with
 * what is ticked next.
 */
export function deselectMoved<Row extends Thread>(
  selection: Selection<Row>,
  tasks: readonly Task[],
): void {
  const moved = tasks.flatMap(task => (task instanceof ChangeFolderTask ? task.threadIds : []));
  selection.remove(selection.items().filter(({ id }) => moved.includes(id)));
}
