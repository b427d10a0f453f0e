import { expect, it } from 'vitest';
import { Attributes } from '../attributes/attributes';
import { Task } from './task';

class PaintTask extends Task {
  static override attributes = {
    ...Task.attributes,
    colour: Attributes.String({ modelKey: 'colour' }),
  };
  declare colour: string;
}

it('keeps its id and its progress on the way through JSON', () => {
  const fresh = new PaintTask({ accountId: 'a', colour: 'red', size: 3 });
  expect(Object.entries(fresh.toJSON())).toEqual([
    ['id', expect.stringMatching(/^local-[0-9a-f]{8}-[0-9a-f]{4}$/)],
    ['aid', 'a'],
    ['status', 'local'],
    ['colour', 'red'],
    ['__cls', 'PaintTask'],
  ]);
  const reported = new PaintTask({ ...fresh.toJSON(), status: 'remote' });
  expect(reported).toMatchObject({ id: fresh.id, status: 'remote', colour: 'red' });
  expect([fresh, reported].map(task => task.hasRunLocally())).toEqual([false, true]);
});

it('is done again as a task of its own', () => {
  const done = new PaintTask({
    ...{ id: 'p1', aid: 'a', v: 3, colour: 'red', __cls: 'PaintTask' },
    ...{ status: 'complete', error: { key: 'no-paint' } },
  });
  const again = done.createIdenticalTask();
  expect(again.toJSON()).toEqual({
    ...{ id: again.id, aid: 'a', status: 'local', colour: 'red', __cls: 'PaintTask' },
  });
  expect(again.id).not.toBe('p1');
  expect(() => done.createUndoTask()).toThrow('Unimplemented');
});
