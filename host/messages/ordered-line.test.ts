/*
 * Joins an `Outbox` to an `Inbox` by a plain function call, so that each test decides when a
 * connection exists, breaks or confirms. `add` sends at once only if no flush is planned, and the
 * rest leaves in a microtask; the tests therefore wait for `nextTurn` wherever that second flush
 * matters.
 */
import { describe, expect, it } from 'vitest';
import { Inbox, Outbox, confirmedNumber } from './ordered-line';

const nextTurn = () => new Promise(resolve => setTimeout(resolve));

/** A receiver whose confirmations the test sends back when it likes. */
function connectedTo(outbox: Outbox) {
  const inbox = new Inbox();
  const received: string[] = [];
  outbox.connect(frame => received.push(...inbox.open(frame)));
  return { received, inbox, confirm: () => outbox.confirm(confirmedNumber(inbox.confirmation)!) };
}

describe('the line between two ends', () => {
  it('sends the first message within the same turn, since its sender may stay busy', () => {
    const outbox = new Outbox(Infinity);
    const { received } = connectedTo(outbox);
    outbox.add('first');
    expect(received).toEqual(['first']);
  });

  it('keeps messages until there is a connection', async () => {
    const outbox = new Outbox(10);
    for (const message of ['a', 'b', 'c']) outbox.add(message);
    await nextTurn();
    expect(connectedTo(outbox).received).toEqual(['a', 'b', 'c']);
  });

  it('loses and repeats nothing when the connection breaks', async () => {
    const outbox = new Outbox(Infinity);
    const inbox = new Inbox();
    const received: string[] = [];
    const frames: string[] = [];
    outbox.connect(frame => frames.push(frame));
    for (const message of ['a', 'b', 'c']) {
      outbox.add(message);
      // Without this wait, "b" and "c" would share a frame, and the break could not fall between
      // single messages.
      await nextTurn();
    }
    // Only the first arrives before the break.
    received.push(...inbox.open(frames[0]!));
    outbox.confirm(confirmedNumber(inbox.confirmation)!);
    outbox.disconnect();
    outbox.add('d');
    await nextTurn();

    outbox.connect(frame => received.push(...inbox.open(frame)));
    // Broken again, just before the confirmations got through.
    outbox.connect(frame => received.push(...inbox.open(frame)));
    expect(received).toEqual(['a', 'b', 'c', 'd']);
  });

  it('lets urgent messages overtake what waits for a busy receiver, and nothing else', async () => {
    const outbox = new Outbox(100_000);
    const { received, confirm } = connectedTo(outbox);
    const names = () => received.map(message => message.trim());
    // Each fills a frame of its own.
    for (const name of ['a', 'b', 'c', 'd', 'e']) outbox.add(name.padEnd(70_000));
    await nextTurn();
    expect(names()).toEqual(['a', 'b']);

    outbox.add('answer', true);
    outbox.add('later');
    // The first confirmation covers "a", "b" and "answer" and releases "c" and "d"; the second
    // releases "e" and "later". The other rounds find nothing left to send.
    for (let i = 0; i < 5; i++) confirm();
    expect(names()).toEqual(['a', 'b', 'answer', 'c', 'd', 'e', 'later']);
  });

  it('hands out everything that a synchronous call must not overtake', async () => {
    const outbox = new Outbox(Infinity);
    const { received, inbox } = connectedTo(outbox);
    outbox.add('sent');
    outbox.add('waiting');
    // "waiting" is still held for the microtask and becomes frame 2 here. Frame 1 is handed out
    // again too, but the inbox drops it.
    const carried = outbox.unconfirmedFrames().flatMap(frame => inbox.open(frame));
    outbox.confirmAll();
    expect([...received, ...carried]).toEqual(['sent', 'waiting']);
    await nextTurn();
    expect(outbox.unconfirmedFrames()).toEqual([]);
  });
});
