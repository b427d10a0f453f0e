// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { UndoRedoToast } from './undo-redo-toast';

type Block = { description: string; tasks: object[] };

const { store, online, find, queueTask, queueTasks, SyncbackMetadataTask } = vi.hoisted(() => {
  class Metadata {
    readonly pluginId = 'send-later';
    static forSaving = (saving: object) => saving;
    constructor(
      readonly modelId: string,
      readonly value: { expiration: number; isUndoSend: boolean },
      readonly accountId = 'a',
    ) {}
  }
  const listeners = new Set<() => void>();
  const taskListeners = new Set<(tasks: readonly object[]) => void>();
  let recent: Block | null = null;
  return {
    store: {
      listen: (callback: () => void) => {
        listeners.add(callback);
        return () => listeners.delete(callback);
      },
      getMostRecent: () => recent,
      show: (block: Block | null) => {
        recent = block;
        for (const listener of listeners) listener();
      },
    },
    online: { listen: () => () => {}, isAccountOnline: (_id: string): boolean => true },
    find: vi.fn(async () => ({ id: 'draft' })),
    queueTask: vi.fn(),
    queueTasks: Object.assign(
      (tasks: readonly object[]) => taskListeners.forEach(listener => listener(tasks)),
      {
        listen(listener: (tasks: readonly object[]) => void) {
          taskListeners.add(listener);
          return () => taskListeners.delete(listener);
        },
      },
    ),
    SyncbackMetadataTask: Metadata,
  };
});
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  Actions: { queueTask, queueTasks },
  DatabaseStore: { find },
  Message: class {},
  OnlineStatusStore: online,
  SendSchedules: await import('../../../src/flux/models/send-schedule'),
  SyncbackMetadataTask,
  UndoRedoStore: store,
}));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/use-leaving-items')),
  ...(await import('../../../src/components/use-stores')),
  RetinaImg: Object.assign(() => null, { Mode: {} }),
}));

let text: () => string;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000_000_000 });
  vi.stubGlobal('AppEnv', { config: { get: () => 5000 }, commands: { dispatch: vi.fn() } });
  const { container } = render(<UndoRedoToast />);
  text = () => container.querySelector('.content:not(.leaving)')?.textContent ?? '';
});
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const show = (block: Block | null) => act(() => store.show(block));
const pass = (time: number) => act(() => vi.advanceTimersByTimeAsync(time));
const block = (description: string): Block => ({ description, tasks: [{}, {}] });
const content = () => document.querySelector('.content')!;
// React makes its own events of entering and leaving.
const point = (type: string) =>
  act(() => void content().dispatchEvent(new MouseEvent(type, { bubbles: true })));

it('names the latest change for three seconds', async () => {
  show(block('Archived'));
  await pass(2000);
  show(block('Starred'));
  await pass(2900);
  expect(text()).toBe('StarredUndo');
  await pass(200);
  expect(text()).toBe('');
});

it('goes at once when the change is undone', () => {
  show(block('Archived'));
  show(null);
  expect(text()).toBe('');
});

it('tells screen readers of each undo', async () => {
  const note = () => document.querySelector('.visually-hidden');
  const undo = () => act(() => queueTasks([{ isUndo: true }]));
  act(() => queueTasks([{ isUndo: false }]));
  expect(note()).toBeNull();
  undo();
  const first = note();
  expect(first?.closest('[role=status]')?.textContent).toBe('Undoing changes');
  await pass(1000);
  undo();
  expect(note()).not.toBe(first);
  await pass(3000);
  expect(note()).toBeNull();
});

it('tells screen readers again when its window has come to the front', async () => {
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  show(block('Archived'));
  const words = () => content().querySelector('.message');
  const unheard = words();
  await pass(500);
  expect(words()).toBe(unheard);
  window.dispatchEvent(new Event('focus'));
  await pass(500);
  expect(words()?.textContent).toBe('Archived');
  expect(words()).not.toBe(unheard);
  hasFocus.mockRestore();
});

it('stays while the pointer is on it', async () => {
  show(block('Archived'));
  point('mouseover');
  await pass(10_000);
  expect(text()).toContain('Archived');
  point('mouseout');
  await pass(2900);
  expect(text()).toContain('Archived');
  await pass(200);
  expect(text()).toBe('');
});

it('does not offer to take back a message that has gone, wherever the pointer is', async () => {
  const value = { expiration: 1_000_000_005, isUndoSend: true };
  show({ description: '', tasks: [new SyncbackMetadataTask('draft', value)] });
  point('mouseover');
  await pass(5100);
  expect(text()).toBe('');
});

it('counts down to the moment of sending, and sends at once when asked to', async () => {
  const value = { expiration: 1_000_000_006, isUndoSend: true };
  show({ description: '', tasks: [new SyncbackMetadataTask('draft', value)] });
  expect(text()).toBe('5Sending soon...Send now insteadUndo');
  await pass(2000);
  expect(text()).toMatch(/^4/);

  const sendNow = [...content().querySelectorAll('button')][0]!;
  act(() => sendNow.click());
  await pass(0);
  expect(queueTask).toHaveBeenCalledWith({
    model: { id: 'draft' },
    pluginId: 'send-later',
    value: { expiration: 1_000_000_002, isUndoSend: true },
  });
  await pass(500);
  expect(text()).toBe('');
});

it('does not say that a message is about to leave while there is no connection', () => {
  vi.spyOn(online, 'isAccountOnline').mockImplementation(id => id !== 'a');
  const value = { expiration: 1_000_000_005, isUndoSend: true };
  show({ description: '', tasks: [new SyncbackMetadataTask('draft', value)] });
  expect(text()).toBe('5Waiting for a connection...Undo');
});
