/*
 * Feeds the data source result sets by hand through a Subject, so that each test decides when the
 * live query answers and with which rows. The first test follows one source from before its
 * subscription, through scrolling down and back, to its cleanup. The second checks what a new
 * result set does to the selection.
 */
import { Subject } from 'rxjs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { MutableQueryResultSet } from '../models/mutable-query-result-set';
import { ModelQuery } from '../models/query';
import { QueryRange } from '../models/query-range';
import type { QueryResultSet } from '../models/query-result-set';
import { Thread } from '../models/thread';

let page: PageInProcess;
let ObservableListDataSource: typeof import('./observable-list-data-source').ObservableListDataSource;

beforeAll(async () => {
  page = await PageInProcess.open();
  ({ ObservableListDataSource } = await import('./observable-list-data-source'));
});
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

const unread = new ModelQuery(Thread, {} as never).where({ unread: true });

/**
 * Rows carry their offset as id and last is exclusive: rows(50, 250) holds the ids 50 to 249.
 */
function rows(first: number, last: number): QueryResultSet<Thread> {
  const set = new MutableQueryResultSet<Thread>();
  set.setQuery(unread);
  const range = new QueryRange({ offset: first, limit: last - first });
  const ids = Array.from({ length: last - first }, (_, index) => `${first + index}`);
  set.addModelsInRange(
    ids.map(id => new Thread({ id, unread: true })),
    range,
  );
  return set.immutableClone();
}

it('shows the rows that a list asks for, and guesses how many there are', () => {
  const results = new Subject<QueryResultSet<Thread>>();
  const asked: unknown[] = [];
  const source = new ObservableListDataSource(results, range => asked.push(range));
  const heard: unknown[] = [];
  source.listen(change => heard.push(change));
  // Nothing subscribes until the first retained range is set, and -1 stands for a count that is
  // not yet known.
  expect([source.loaded(), source.empty(), source.count(), results.observed]).toEqual([
    ...[false, true, -1, false],
  ]);

  source.setRetainedRange({ start: 0, end: 100 });
  const first = rows(0, 100);
  results.next(first);
  source.setRetainedRange({ start: 50, end: 250 });
  const second = rows(50, 250);
  results.next(second);
  source.setRetainedRange({ start: 0, end: 100 });
  results.next(rows(0, 100));
  // Each set ended where the list had asked, so more rows might follow and the estimate only grew:
  // 100, then 250, and still 250 after scrolling back to 100.
  expect(source.count()).toBe(250);
  expect(heard.slice(0, 2)).toEqual([
    { previous: null, next: first },
    { previous: first, next: second },
  ]);
  expect(asked).toHaveLength(3);

  // Ending at 37 where 100 was asked for shows that the list ends there, so the count drops from
  // 250 to exactly 37.
  results.next(rows(0, 37));
  expect([source.count(), source.get(7)?.id, source.getById('99')]).toEqual([37, '7', null]);
  expect([source.indexOfId('30'), source.indexOfId('99')]).toEqual([30, -1]);
  // These are the ids 5, 15, 25 and 35.
  expect(source.itemsCurrentlyInViewMatching(({ id }) => id.endsWith('5'))).toHaveLength(4);
  source.cleanup();
  expect(results.observed).toBe(false);
});

it('lets go of selected rows that have left the list', () => {
  const results = new Subject<QueryResultSet<Thread>>();
  const source = new ObservableListDataSource(results, () => {});
  source.setRetainedRange({ start: 0, end: 10 });
  results.next(rows(0, 3));
  const [read, still] = [
    new Thread({ id: '0', unread: false }),
    new Thread({ id: '1', unread: true }),
  ];
  source.selection.set([read, still]);
  // Thread 0 goes because its selected copy is read and fails the query for unread mail. Thread 1
  // still matches and stays.
  results.next(rows(1, 3));
  expect(source.selection.items()).toEqual([still]);
  source.cleanup();
});
