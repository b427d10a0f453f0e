/*
 * Runs a whole engine against a test server and judges threading by the rows it stores. One test
 * compares mail taken in as it arrives with the same mail read again after a reset; the other
 * overfills a conversation. Both poll the number of stored messages before they look at
 * conversations.
 */
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const ann = 'ann@example.org';

/** Subjects by conversation, and the conversations' ids. */
function conversations(): Map<string, string[]> {
  // A Map keeps insertion order, so after the sort conversations stand by their oldest message.
  const threads = new Map<string, string[]>();
  const messages = bed.stored<MessageJSON>('Message').sort((a, b) => a.date - b.date);
  for (const { threadId, subject } of messages) {
    threads.set(threadId, [...(threads.get(threadId) ?? []), subject]);
  }
  return threads;
}

it('finds the same conversations whether mail arrives or is read backwards later', async () => {
  const id = (name: string) => `Message-ID: <${name}@example.org>`;
  const references = (...names: string[]) =>
    `References: ${names.map(name => `<${name}@example.org>`).join(' ')}`;
  const letters = [
    letter('Trip', { headers: [id('trip')] }),
    letter('AW: Trip', { headers: [id('trip-2'), references('trip')] }),
    letter('Re: Trip', { headers: [references('trip', 'never-arrived')] }),
    letter('Other', { headers: [references('never-arrived')] }),
    letter('Without references'),
    letter('Re: Without references'),
    letter('Fwd: Without references'),
    letter('Weekly report'),
    letter('Weekly report'),
    letter('Re: Report', { headers: ['From: carol@example.org', 'To: dora@example.org'] }),
    letter('Report'),
  ];
  const engine = await bed.start();
  await engine.waitForObject('Folder');
  // Waiting for each letter fixes the order of arrival; delivered together, they could be read
  // newest first.
  for (const [index, text] of letters.entries()) {
    bed.server.deliver(ann, text);
    await expect.poll(() => bed.stored('Message').length, { timeout: 9000 }).toBe(index + 1);
  }
  const whenArriving = conversations();
  expect([...whenArriving.values()]).toEqual([
    ['Trip', 'AW: Trip', 'Re: Trip', 'Other'],
    ['Without references', 'Re: Without references'],
    ['Fwd: Without references'],
    ['Weekly report'],
    ['Weekly report'],
    ['Re: Report'],
    ['Report'],
  ]);

  await engine.kill();
  await (
    await bed.start(undefined, 'reset')
  ).ended;
  // Shows that the next run starts from nothing and must build the conversations from the server.
  expect(conversations().size).toBe(0);
  await bed.start();
  await expect.poll(() => bed.stored('Message').length, { timeout: 9000 }).toBe(letters.length);
  // The keys count too, so ids must match: read backwards, "Other" opens a conversation named
  // after never-arrived, until the older "Re: Trip" renames it after trip.
  expect(conversations()).toEqual(whenArriving);
}, 40_000);

it('goes on in one new conversation when one is full', async () => {
  const first = letter('Alert', { headers: ['Message-ID: <alert@example.org>'] });
  bed.server.deliver(ann, first);
  // Starts at 1 because the first letter is already delivered: 1100 in all.
  for (let count = 1; count < 1100; count++) {
    bed.server.deliver(ann, letter('Alert', { headers: ['References: <alert@example.org>'] }));
  }
  await bed.start();
  await expect.poll(() => bed.stored('Message').length, { timeout: 30_000 }).toBe(1100);
  const sizes = [...conversations().values()].map(({ length }) => length);
  // 500 fill the first conversation, 500 its continuation, and 100 remain for a third. The default
  // sort compares as text, which suits numbers of equal length.
  expect(sizes.sort()).toEqual([100, 500, 500]);
}, 60_000);
