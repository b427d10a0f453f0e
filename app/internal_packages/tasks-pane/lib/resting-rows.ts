import type { Todo } from 'quenby-exports';
import { useEffect, useState } from 'react';

/** After each tick: whoever goes down a list takes less from one task to the next. */
const REST_MS = 1500;

export interface TodoPlace {
  readonly todo: Todo;
  readonly isAmongDone: boolean;
}

/**
 * The tasks where they lie. Those below a ticked one don't move up at once: quick hands are on their way to the next
 * box already, and would hit another.
 */
export function useRestingRows(todos: readonly Todo[]) {
  const [former, setFormer] = useState<readonly TodoPlace[]>([]);
  useEffect(() => {
    if (former.length === 0) return undefined;
    const timer = setTimeout(() => setFormer([]), REST_MS);
    return () => clearTimeout(timer);
  }, [former]);
  const places = placesOf(todos, former);
  return { places, rest: () => setFormer(places) };
}

export function placesOf(
  todos: readonly Todo[],
  former: readonly TodoPlace[],
): readonly TodoPlace[] {
  const present = new Map(todos.map(todo => [todo.id, todo]));
  const kept = former.flatMap(place => {
    const todo = present.get(place.todo.id);
    present.delete(place.todo.id);
    return todo ? { ...place, todo } : [];
  });
  const others = [...present.values()].map(todo => ({
    todo,
    isAmongDone: Boolean(todo.completed),
  }));
  return [...kept, ...others];
}
