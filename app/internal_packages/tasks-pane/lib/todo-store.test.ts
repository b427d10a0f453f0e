import { expect, it, vi } from 'vitest';
import type { Todo } from 'quenby-exports';

vi.mock('quenby-exports', () => ({
  ...{ Calendar: {}, Todo: {}, TypedForm: class {} },
  DatabaseStore: { findAll: () => null },
  Platform: { systemLanguage: 'en' },
  localized: (text: string) => text,
}));
vi.mock('quenby-observables', () => ({ fromQuery: () => ({ subscribe() {} }) }));
vi.mock('quenby-store', () => ({ QuenbyStore: class {} }));
vi.mock('quenby-component-kit', () => ({ RetinaImg: {}, useStores: () => [] }));

const { inOrder } = await import('./todo-store');
const { dueOn, dueText } = await import('./tasks-view');
const { dueOf } = await import('./due-of');
const { placesOf } = await import('./resting-rows');

it('lists what is open and due first', () => {
  const todos = [
    { title: 'done', due: 1, completed: true },
    { title: 'some day, b', due: 0 },
    { title: 'some day, a' },
    { title: 'later', due: 9 },
    { title: 'soon', due: 5 },
  ] as Todo[];
  const titles = todos.sort(inOrder).map(({ title }) => title);
  expect(titles).toEqual(['soon', 'later', 'some day, a', 'some day, b', 'done']);
});

it('leaves the tasks below a ticked one in their places until nobody ticks the next', () => {
  const [bread, oil, stamps] = ['bread', 'oil', 'stamps'].map(id => ({ id }) as Todo);
  const ticked = { ...oil, completed: true } as Todo;
  const shown = (places: ReturnType<typeof placesOf>) =>
    places.map(({ todo, isAmongDone }) => `${isAmongDone ? 'done: ' : ''}${todo.id}`);
  const after = [bread!, stamps!, ticked];
  const places = placesOf(after, placesOf([bread!, oil!, stamps!], []));
  expect(shown(places)).toEqual(['bread', 'oil', 'stamps']);
  expect(places[1]!.todo).toBe(ticked);
  expect(shown(placesOf(after, []))).toEqual(['bread', 'stamps', 'done: oil']);
});

it('is due in the morning, and names the year only of another one', () => {
  expect(dueOn('2030-02-01')).toBe(new Date(2030, 1, 1, 9).getTime() / 1000);
  expect(dueOn('')).toBeUndefined();
  expect(dueText(dueOn('2030-02-01')!)).toBe('Feb 1, 2030');
  expect(dueText(dueOn(`${new Date().getFullYear()}-02-01`)!)).toBe('Feb 1');
});

it.each([
  ['DUE;VALUE=DATE:20301231', new Date(2030, 11, 31, 23, 59, 59).getTime() / 1000],
  ['DUE:20301231T090000Z', 5],
  ['SUMMARY:DUE:20301231', 5],
])('%s is due when that is here', (line, due) => {
  // The hosted service reads tasks too, by the clocks of wherever it runs.
  const ics = ['BEGIN:VTODO', line, 'END:VTODO'].join('\r\n');
  expect(dueOf({ ics, due: 5 } as Todo)).toBe(due);
});
