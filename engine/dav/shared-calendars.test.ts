import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { DavServer } from '../../testing/dav-server';
import { engineAccount } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import { OfficeDav } from '../../testing/office-dav';
import type {
  CalendarJSON,
  ContactBookJSON,
  ContactRowJSON,
  EventJSON,
  MessageJSON,
} from '../model-json';

const SOON = { timeout: 20_000 };
const ann = 'ann@example.org';
/** Kim's come first in whatever order but that by owners. */
const KIMS = ['kim_A_personal', 'kim_B_personal', 'kim_C_personal', 'kim_D_personal'];

const meeting = (organizer: string, ...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:test', 'BEGIN:VEVENT', 'UID:meeting']
    .concat('DTSTAMP:20260101T000000Z', 'SUMMARY:Meeting', `ORGANIZER:mailto:${organizer}`)
    .concat('DTSTART:20990105T100000Z', 'DTEND:20990105T110000Z', lines)
    .concat('END:VEVENT', 'END:VCALENDAR', '')
    .join('\r\n');
const guest = (name: string) => `ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:${name}`;

describe.each(['SOGo', 'sabre'] as const)('beside what a colleague shares by %s', manner => {
  const bed = new EngineBed();
  let server: DavServer;
  let office: OfficeDav;
  beforeEach(async () => {
    server = await DavServer.start();
    office = await OfficeDav.before(server, manner);
    await server.give(ann, 'personal', { kind: 'calendar', name: 'Own' });
    await server.give(ann, 'friends', { kind: 'contacts', name: 'Own' });
    await server.give(ann, 'staff', { kind: 'contacts', name: 'Staff' });
    for (const name of KIMS) {
      await server.give(ann, name, { kind: 'calendar', name });
      await server.give(ann, `${name}_book`, { kind: 'contacts', name });
    }
  });
  afterEach(() => {
    office.stop();
    return server.stop();
  });

  const ready = async () => {
    const settings = { dav_url: office.url };
    const engine = await bed.start(engineAccount(bed.server, undefined, settings) as never);
    await expect.poll(() => bed.stored<CalendarJSON>('Calendar'), SOON).toHaveLength(5);
    await expect.poll(() => bed.stored<ContactBookJSON>('ContactBook'), SOON).toHaveLength(6);
    return engine;
  };
  const own = () => bed.stored<CalendarJSON>('Calendar').find(({ name }) => name === 'Own')!.id;
  const stored = () => bed.stored<EventJSON>('Event');

  it('an accepted invitation is entered into the person’s own calendar', async () => {
    // Kim has invited her.
    const ics = meeting('kim@example.org', guest(ann));
    for (const name of KIMS) await server.request('PUT', `/${ann}/${name}/meeting.ics`, ics);
    const engine = await ready();
    await expect.poll(stored, SOON).toHaveLength(4);
    const request = ics.replace('BEGIN:VEVENT', 'METHOD:REQUEST\r\n$&');
    const headers = ['Content-Type: text/calendar; name=invite.ics', 'MIME-Version: 1.0'];
    bed.server.deliver(ann, letter('Come!', { headers, text: request }));
    const message = () =>
      bed.stored<MessageJSON>('Message').find(({ subject }) => subject === 'Come!');
    await expect.poll(message, SOON).toBeDefined();
    await engine.perform('EventRSVPTask', {
      ...{ ics: request.replace('REQUEST', 'REPLY'), icsRSVPStatus: 'ACCEPTED' },
      ...{ to: 'kim@example.org', subject: 'Accepted', messageId: message()!.id },
    });
    const accepted = stored().filter(event => event.ics.includes('PARTSTAT=ACCEPTED'));
    expect(accepted.map(({ cid }) => cid)).toEqual([own()]);
  });

  it('a new contact goes into the person’s own address book', async () => {
    const engine = await ready();
    const vcf = ['BEGIN:VCARD', 'VERSION:3.0', 'FN:Mum', 'END:VCARD', ''].join('\r\n');
    const { error } = await engine.perform('SyncbackContactTask', { contact: { info: { vcf } } });
    expect(error).toBeUndefined();
    const [mum] = bed.stored<ContactRowJSON>('Contact');
    expect(mum?.info).toMatchObject({ href: expect.stringContaining('/friends/') as string });
  });
});
