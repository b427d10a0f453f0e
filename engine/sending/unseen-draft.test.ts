import { cp, rm } from 'node:fs/promises';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { EngineBed } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();

const invitation = [
  ...['BEGIN:VCALENDAR', 'METHOD:REQUEST', 'BEGIN:VEVENT', 'UID:1', 'DTSTART:20270104T090000Z'],
  ...['ORGANIZER:mailto:ann@example.org', 'END:VEVENT', 'END:VCALENDAR'],
].join('\r\n');

it.each([
  ['SendDraftTask', { draft: clientDraft('annexampleorg') }],
  ['SendEventInviteTask', { ics: invitation, subject: 'Plan', to: ['ben@example.org'] }],
])(
  'sends what was waiting, but not once more from a copy of the files: %s',
  async (name, task) => {
    const { imap, smtp } = bed.server;
    const first = await bed.start();
    imap.network.offline = smtp.network.offline = true;
    imap.network.cut();
    const sending = first.queue(name, task);
    await first.waitForObject('Task', ({ id }) => id === sending);
    await first.kill('SIGKILL');
    const copy = `${bed.configDir}-copy`;
    await cp(bed.configDir, copy, { recursive: true });
    imap.network.offline = smtp.network.offline = false;

    const second = await bed.start();
    expect((await second.endOf(sending, 50_000)).error).toBeUndefined();
    expect(bed.server.received).toHaveLength(1);
    await expect.poll(() => bed.onServer('Sent'), { timeout: 20_000 }).toHaveLength(1);
    await second.kill();

    await rm(bed.configDir, { recursive: true });
    await cp(copy, bed.configDir, { recursive: true });
    await rm(copy, { recursive: true });
    const restored = await bed.start();
    expect((await restored.endOf(sending, 50_000)).error).toBeUndefined();
    expect(bed.server.received).toHaveLength(1);
    const drafts = () => bed.stored<MessageJSON>('Message').filter(({ draft }) => draft);
    await expect.poll(drafts).toEqual([]);
  },
  120_000,
);
