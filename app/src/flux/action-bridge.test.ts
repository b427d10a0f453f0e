/*
 * Runs a fresh action bridge in a simulated window and checks which calls leave it, how calls from
 * other windows arrive, and when the window may close. `open` has to come first in each test,
 * since it fills `page`, `Actions` and `Task`, which the tests share. Outgoing messages gather in
 * `page.sent`, while `receive` plays the part of another window.
 */
import { afterAll, afterEach, describe, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../testing/page-in-process';
import { Task as TaskClass } from './tasks/task';

let page: PageInProcess;
let Actions: typeof import('./actions').Actions;
let Task: typeof TaskClass;

/** @param prepare what the window does before it has its bridge */
async function open(windowType: string, prepare = () => {}) {
  // The actions are module-level objects, so without a reset the bridge of an earlier test would
  // still listen to them.
  vi.resetModules();
  page = await PageInProcess.open({ windowType });
  const { ActionBridge } = await import('./action-bridge');
  const { ipcBridge } = await import('../platform/ipc');
  const { DatabaseObjectRegistry } = await import('../registries/database-object-registry');
  ({ Actions } = await import('./actions'));
  ({ Task } = await import('./tasks/task'));
  DatabaseObjectRegistry.register('Task', () => Task);
  // Listeners added here come before the bridge's own, which its constructor adds.
  prepare();
  new ActionBridge(ipcBridge);
}
afterAll(removePagePrograms);
afterEach(async () => {
  vi.useRealTimers();
  await page.close();
});

const TO_ALL = 'action-bridge-rebroadcast-to-all';
const TO_MAIN = 'action-bridge-rebroadcast-to-default';
const receive = (name: string, ...args: unknown[]) =>
  page.tell('action-bridge-message', 'composer', name, JSON.stringify(args));
const later = () => new Promise(resolve => setTimeout(resolve, 5));

// Of the three calls, `queueTask` is for the main window, `switchPreferencesTab` for all and
// `popSheet` for none; the main window itself forwards only the second.
it.each([
  ['composer', [TO_MAIN, TO_ALL]],
  ['default', [TO_ALL]],
])('carries the calls of the window "%s" as far as their scope goes', async (type, channels) => {
  await open(type);
  const heard = vi.fn();
  Actions.queueTask.listen(heard);
  Actions.queueTask(new Task({ id: 't', accountId: 'a' }));
  Actions.switchPreferencesTab('general', { accountId: 'a' });
  Actions.popSheet();
  expect(heard).toHaveBeenCalledOnce();
  expect(page.sent.map(([channel]) => channel)).toEqual(channels);
  const json = '[{"id":"t","aid":"a","status":"local","__cls":"Task"}]';
  if (type === 'composer') expect(page.sent[0]).toEqual([TO_MAIN, type, 'queueTask', json]);
});

describe('a call from another window', () => {
  it('arrives in a turn of its own, and goes no further', async () => {
    await open('thread-popout');
    const order: unknown[] = [];
    Actions.queueTasks.listen(([task]) => order.push(task));
    Actions.openPreferences.listen(() => order.push('preferences'));
    receive('queueTasks', [new Task({ id: 't' })]);
    receive('openPreferences');
    // Runs before both repeats, which wait for a `setTimeout` of 0.
    order.push('first');
    await later();
    expect(order).toEqual(['first', expect.any(Task), 'preferences']);
    expect(page.sent).toEqual([]);
    // The repeat has cleared `firing`, so a call made here travels again.
    Actions.openPreferences();
    expect(page.sent).toHaveLength(1);
  });

  it('that fails leaves the next one of this window free to travel', async () => {
    const failure = new Promise(resolve => process.once('uncaughtException', resolve));
    let stop = () => {};
    await open('composer', () => {
      // Throws before the bridge's listener can clear `firing`, which leaves that to the `finally`
      // in `repeat`.
      stop = Actions.openPreferences.listen(() => {
        throw new Error('oops');
      });
    });
    receive('openPreferences');
    expect(await failure).toEqual(new Error('oops'));
    stop();
    Actions.openPreferences();
    expect(page.sent).toHaveLength(1);
  });
});

it('refuses what cannot travel', async () => {
  await open('composer');
  const call = () => Actions.focusThreadMainWindow((() => {}) as never);
  expect(call).toThrow('ActionBridge cannot forward action argument of type `function`');
  expect(page.sent).toEqual([]);
});

it('keeps the window until its last call has left', async () => {
  await open('composer');
  vi.useFakeTimers();
  const [mayUnload] = page.beforeUnload;
  const done = vi.fn();
  expect(mayUnload!(done)).toBe(true);
  Actions.openPreferences();
  vi.advanceTimersByTime(40);
  // 40 ms after the send is less than 100, so `done` is put off by a full 100 ms more: not called
  // after 99, called after 1 more.
  expect(mayUnload!(done)).toBe(false);
  vi.advanceTimersByTime(99);
  expect(done).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(done).toHaveBeenCalledOnce();
  vi.setSystemTime(0); // the clock is set back
  expect(mayUnload!(done)).toBe(true);
});
