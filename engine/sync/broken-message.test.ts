/*
 * A lock on one message makes the server break off there. The engine must store its neighbours, go
 * on taking in new mail, and fetch the locked one after the lock is lifted, while a settable clock
 * replaces days of waiting.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import { SettableClock } from '../../testing/settable-clock';
import type { MessageJSON } from '../model-json';

const ann = 'ann@example.org';
const DAY = 24 * 3_600_000;
const bed = new EngineBed();

let clock: SettableClock;
beforeAll(async () => void (clock = await SettableClock.make()));
afterAll(() => clock.remove());

it('reads a folder in which the server breaks off at one message, and that one once it can', async () => {
  const subjects = ['One', 'Broken', 'Three', 'Four'];
  const seen = { flags: ['\\Seen'] } as const;
  for (const subject of subjects) bed.server.deliver(ann, letter(subject), 'INBOX', seen);
  // The call returns the function that lifts the lock, so the message stays unreadable until
  // `mend()` runs.
  const mend = bed.server.mailbox(ann).lock('INBOX', 'Broken');
  const engine = await bed.start(undefined, undefined, clock.env);
  const stored = () =>
    bed
      .stored<MessageJSON>('Message')
      .map(({ subject }) => subject)
      .sort();
  await expect.poll(stored, { timeout: 60_000 }).toEqual(['Four', 'One', 'Three']);

  // It is tried again, and in vain.
  await clock.putForward(1.1 * DAY);
  engine.send({ type: 'wake-workers' });
  // The lock still holds here, so this arrival shows that the renewed attempt holds up no later
  // mail.
  bed.server.deliver(ann, letter('Five'), 'INBOX', seen);
  await expect.poll(stored, { timeout: 20_000 }).toContain('Five');
  mend();
  await clock.putForward(2.2 * DAY);
  engine.send({ type: 'wake-workers' });
  await expect.poll(stored, { timeout: 20_000 }).toContain('Broken');
}, 120_000);
