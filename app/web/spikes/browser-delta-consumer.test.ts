/*
 * Runs the consumer against a scripted service, without a network. `follow` builds a consumer
 * whose `fetchImpl` answers from a list and notes the addresses, statuses and records it sees.
 * When the list is used up it stops the consumer, which is what lets `start` resolve. One test
 * follows the cursor through good and bad lines, the other the pauses between attempts, on a fake
 * clock.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { BrowserDeltaConsumer, type ConsumerStatus } from './browser-delta-consumer';

afterEach(() => void vi.useRealTimers());

/** Answers the head, and then each stream with the next of the texts; a number is a refusal. */
function follow(head: unknown, streams: readonly (string | number)[]) {
  const asked: string[] = [];
  const statuses: ConsumerStatus[] = [];
  const records: unknown[] = [];
  const consumer: BrowserDeltaConsumer = new BrowserDeltaConsumer({
    ...{ apiBase: 'https://api.example', accountId: 'a/b', token: 'secret' },
    onStatus: status => statuses.push(status),
    async onDelta(record) {
      records.push(record);
      // Only the very first delivery is refused, so the same record is taken when it comes again.
      if (record.fails && records.length === 1) throw new Error('Not now');
    },
    fetchImpl: (async (address: string) => {
      const url = new URL(address);
      if (url.pathname.endsWith('/head')) return Response.json({ cursor: head });
      asked.push(url.pathname + url.search);
      const answer = streams[asked.length - 1];
      if (answer === undefined) consumer.stop();
      return typeof answer === 'string' ? new Response(answer) : new Response('', { status: 500 });
    }) as typeof fetch,
  });
  return { consumer, asked, statuses, records };
}

it('goes on from the last record that was taken', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // The blank line is skipped and the one that is no JSON dropped. The record with the number 3 is
  // delivered but leaves the cursor alone, and the last line is cut off and never delivered. So
  // the next request carries `a+b/c`.
  const lines = '\n{"n":1,"cursor":"a+b/c"}\nno JSON\n{"n":2,"cursor":3}\n{"n":4,"cur';
  const { consumer, asked, records } = follow('7', [lines]);
  await consumer.start();
  expect(records).toEqual([
    { n: 1, cursor: 'a+b/c' },
    { n: 2, cursor: 3 },
  ]);
  expect(asked).toEqual([
    '/deltas/a%2Fb/streaming?cursor=7&p=browser',
    '/deltas/a%2Fb/streaming?cursor=a%2Bb%2Fc&p=browser',
  ]);
});

it('brings a record again that could not be taken, and waits longer after each failure', async () => {
  vi.useFakeTimers();
  const record = '{"fails":true,"cursor":"8"}\n';
  // A head of 42 is no string and is ignored, so the first request starts from 0.
  const { consumer, asked, statuses, records } = follow(42, [record, 500, 500, record]);
  const ended = consumer.start();
  const countAfter = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return asked.length;
  };
  // The pauses are 1, 1 and 2 seconds, so requests go out at 0, 1, 2 and 4 seconds. The fourth
  // stream ends well and the fifth request follows at once, hence the jump from 3 to 5.
  expect([await countAfter(0), await countAfter(1), await countAfter(1)]).toEqual([1, 2, 3]);
  expect([await countAfter(1.9), await countAfter(0.1)]).toEqual([3, 5]);
  await ended;
  expect(records).toHaveLength(2);
  expect(asked[0]).toContain('cursor=0');
  expect(statuses.slice(0, 4)).toEqual(['connecting', 'streaming', 'reconnecting', 'reconnecting']);
  // Told once by `stop` and once more by `start` as it ends.
  expect(statuses.slice(-2)).toEqual(['stopped', 'stopped']);
});
