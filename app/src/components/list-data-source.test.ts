import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../testing/page-in-process';
import { Message } from '../flux/models/message';
import { Thread } from '../flux/models/thread';
import { messageRowId } from '../utils/message-row-ids';
import type { ListDataSource as DataSource } from './list-data-source';

let page: PageInProcess;
let ListDataSource: typeof DataSource;
let changeData: (type: 'persist' | 'unpersist', ...objects: (Thread | Message)[]) => void;

beforeAll(async () => {
  page = await PageInProcess.open();
  ({ ListDataSource } = await import('./list-data-source'));
  const { DatabaseStore } = await import('../flux/stores/database-store');
  const { DatabaseChangeRecord } = await import('../flux/stores/database-change-record');
  changeData = (type, ...objects) => {
    const objectClass = objects[0]!.constructor.name;
    DatabaseStore.trigger(
      new DatabaseChangeRecord({ type, objectClass, objects, objectsRawJSON: [] }),
    );
  };
});
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

const rows = [...'ABCDE'].map(id => new Thread({ id, subject: id }));
const [A, B, C, D, E] = rows as [Thread, Thread, Thread, Thread, Thread];
const stranger = new Thread({ id: 'X' });

function sourceOf(items: readonly Thread[], selected: readonly Thread[] = []) {
  const source = new ListDataSource.DumbArrayDataSource<Thread>();
  source.setItems(items);
  source.selection.set(selected);
  let notices = 0;
  source.listen(() => (notices += 1));
  return { source, selection: source.selection, notices: () => notices };
}

type Selection = ReturnType<typeof sourceOf>['selection'];

describe('the selection', () => {
  it.each<[string, Thread[], (selection: Selection) => void, string, number]>([
    ['toggles in', [A], s => s.toggle(B), 'AB', 1],
    ['toggles out', [A, B], s => s.toggle(new Thread({ id: 'A' })), 'B', 1],
    ['adds nothing twice', [A, B], s => s.add(A), 'AB', 0],
    ['says that it is cleared', [], s => s.clear(), '', 1],
    ['removes what is there', [A, B, C], s => s.remove([A, C, E]), 'B', 1],
    ['is silent when nothing is removed', [A], s => s.remove([B]), 'A', 0],
    ['grows down to a row', [B], s => s.expandTo(E), 'BCDE', 1],
    ['grows up to a row', [B], s => s.expandTo(A), 'BA', 1],
    ['keeps what lies outside the range', [E, A], s => s.expandTo(C), 'EABC', 1],
    ['begins with a row', [], s => s.expandTo(C), 'C', 1],
    ['does not grow from a row that has left the list', [stranger], s => s.expandTo(C), 'X', 0],
    ['walks from nothing', [], s => s.walk({ current: B, next: C }), 'BC', 1],
    ['walks against the end of the list', [], s => s.walk({ current: E, next: E }), 'E', 1],
    ['walks on', [A, B, C], s => s.walk({ current: C, next: D }), 'ABCD', 1],
    ['walks back', [A, B, C], s => s.walk({ current: C, next: B }), 'AB', 1],
    ['walks to a row that is not loaded', [A, B], s => s.walk({ current: B }), 'AB', 1],
  ])('%s', (_name, selected, act, expected, notified) => {
    const { selection, notices } = sourceOf(rows, selected);
    act(selection);
    expect(selection.ids().join('')).toBe(expected);
    expect(notices()).toBe(notified);
  });

  it('jumps over headings, and over rows that are not loaded', () => {
    const { source, selection } = sourceOf(rows, [A]);
    source.get = index => (index === 1 ? undefined : rows[index]);
    source.isHeading = row => row === C;
    selection.expandTo(D);
    selection.toggle(C);
    expect(selection.ids()).toEqual(['A', 'D']);
  });

  it('leaves out the messages that open conversations show below them', () => {
    const message = new Thread({ id: messageRowId('A', '1') });
    const { selection } = sourceOf([A, message, B], [A]);
    selection.expandTo(B);
    expect(selection.ids()).toEqual(['A', 'B']);
    selection.expandTo(message);
    expect(selection.ids()).toEqual(['B', 'A']);
  });

  it('takes a conversation for its messages', () => {
    const message = new Thread({ id: messageRowId('A', '1') });
    const { selection } = sourceOf([A, message, B]);
    selection.toggle(message);
    expect(selection.items()).toEqual([A]);
    selection.toggle(message);
    expect(selection.count()).toBe(0);
  });

  it('refuses what is no model, and removes nothing then', () => {
    const { selection } = sourceOf(rows, [A]);
    const other = { id: 'A' } as Thread;
    expect(() => selection.toggle(other)).toThrow('toggle must be called with a Model');
    expect(() => selection.remove([A, other])).toThrow('remove: Must be passed a model');
    expect(selection.items()).toEqual([A]);
  });

  it('follows the database', () => {
    const { source, selection, notices } = sourceOf(rows, [A, B]);
    const renamed = new Thread({ id: 'A', subject: 'renamed' });
    changeData('persist', renamed, C);
    expect(selection.items()).toEqual([renamed, B]);
    changeData('persist', new Message({ id: 'A' }));
    expect(notices()).toBe(1);
    changeData('unpersist', B, C);
    expect(selection.items()).toEqual([renamed]);
    expect(notices()).toBe(2);

    source.cleanup();
    changeData('unpersist', renamed);
    expect(selection.count()).toBe(1);
  });

  it('lets go of what no longer belongs to the list', () => {
    const { selection, notices } = sourceOf(rows, [A, B]);
    selection.removeItemsNotMatching([Thread.attributes.subject.equal('B')]);
    selection.removeItemsNotMatching([Thread.attributes.subject.equal('B')]);
    expect(selection.ids()).toEqual(['B']);
    expect(notices()).toBe(1);
  });
});

describe('a source', () => {
  it('can be left, but not listened to, after it was replaced', () => {
    const { source, notices } = sourceOf(rows);
    const stop = source.listen(() => {});
    source.cleanup();
    expect(() => source.listen(() => {})).toThrow('You cannot listen again');
    source.setItems([A]);
    stop();
    expect(notices()).toBe(1);
  });

  it('names what a new kind of source still lacks', () => {
    const source = new ListDataSource();
    expect(() => source.count()).toThrow('ListDataSource base class does not implement count()');
  });
});
