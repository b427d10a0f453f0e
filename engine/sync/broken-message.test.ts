import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const ann = 'ann@example.org';
const bed = new EngineBed();

it('reads a folder in which the server breaks off at one message', async () => {
  const subjects = ['One', 'Broken', 'Three', 'Four'];
  const seen = { flags: ['\\Seen'] } as const;
  for (const subject of subjects) bed.server.deliver(ann, letter(subject), 'INBOX', seen);
  bed.server.mailbox(ann).lock('INBOX', 'Broken');
  const engine = await bed.start();
  const stored = () =>
    bed
      .stored<MessageJSON>('Message')
      .map(({ subject }) => subject)
      .sort();
  await expect.poll(stored, { timeout: 60_000 }).toEqual(['Four', 'One', 'Three']);
  bed.server.deliver(ann, letter('Five'), 'INBOX', seen);
  engine.send({ type: 'wake-workers' });
  await expect.poll(stored, { timeout: 20_000 }).toContain('Five');
}, 90_000);
