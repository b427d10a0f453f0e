import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DraftChangeSet, type DraftChanges } from './draft-change-set';

let shown: DraftChanges[];
let saves: { finish(): void; fail(): void }[];
let changes: DraftChangeSet;
const reportError = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('AppEnv', { reportError });
  [shown, saves] = [[], []];
  changes = new DraftChangeSet({
    onAddChanges: change => void shown.push(change),
    onCommit: () =>
      new Promise((finish, reject) => saves.push({ finish, fail: () => reject(new Error('no')) })),
  });
});
afterEach(() => vi.useRealTimers());

async function type(seconds: number) {
  for (let second = 0; second < seconds; second++) {
    changes.add({ bodyEditorState: {} });
    await vi.advanceTimersByTimeAsync(1000);
  }
}

it('saves after a pause', async () => {
  await type(5);
  await vi.advanceTimersByTimeAsync(6900);
  expect(saves).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(2200);
  expect([saves.length, changes.isDirty()]).toEqual([1, false]);
});

it('saves whoever never pauses several times a minute', async () => {
  await type(16);
  expect(saves).toHaveLength(1);
  saves[0]!.finish();
  await type(10);
  expect(saves).toHaveLength(1);
  await type(6);
  expect(saves).toHaveLength(2);
});

it('shows without saving what is not the person’s own', async () => {
  changes.add({ subject: 'a' }, { skipSaving: true });
  changes.addPluginMetadata('plug-in', null);
  expect(shown).toEqual([{ subject: 'a' }, { 'metadata.plug-in': null }]);
  expect(changes.dirtyFields()).toEqual(['pluginMetadata']);
  changes.add({ body: 'b' });
  expect(shown[2]).toEqual({ body: 'b', pristine: false });
  expect(changes.dirtyFields()).toContain('bodyEditorState');
});

it('saves one after the other, and never leaves anybody with an old text', async () => {
  changes.add({ subject: 'a' });
  void changes.commit();
  changes.add({ subject: 'b' });
  const ended: string[] = [];
  void changes.commit().then(() => ended.push('second'));
  void changes.commit().then(() => ended.push('third'));
  expect([saves.length, changes.isUnsaved('subject')]).toEqual([1, true]);
  saves[0]!.finish();
  await vi.advanceTimersByTimeAsync(0);
  expect([saves.length, ended, changes.isUnsaved('subject')]).toEqual([2, [], true]);
  saves[1]!.finish();
  await vi.advanceTimersByTimeAsync(0);
  expect(ended).toEqual(['second', 'third']);
  expect(changes.isUnsaved('subject')).toBe(false);
});

it('tries again by itself what could not be saved', async () => {
  changes.add({ subject: 'a' });
  await vi.advanceTimersByTimeAsync(10_000);
  saves[0]!.fail();
  await vi.advanceTimersByTimeAsync(0);
  expect([changes.isDirty(), reportError.mock.calls.length]).toEqual([true, 1]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(saves).toHaveLength(2);
  saves[1]!.fail();
  await type(11);
  expect(saves).toHaveLength(3);
});

it('hands over once what is still unsaved when the window closes, and loses the focus with that', async () => {
  changes.add({ subject: 'a' });
  void changes.commitBeforeEnd().catch(() => {});
  void changes.commit();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(saves).toHaveLength(1);
  // Whoever closes the tab now is asked to wait, and an older text from elsewhere does not take its place.
  expect([changes.isSaving(), changes.isUnsaved('subject')]).toEqual([true, true]);
  saves[0]!.fail();
  await vi.advanceTimersByTimeAsync(0);
  expect([saves.length, changes.isUnsaved('subject')]).toEqual([2, true]);
});
