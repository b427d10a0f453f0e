/*
 * Runs a whole engine against a calendar server that writes to guests itself, once in the manner
 * of SOGo and once in that of sabre. The account has calendars and address books of its own beside
 * four of each from a colleague. Tests hand tasks to the engine, wait for their end or for the
 * stored rows to change, and then compare two channels: office.letters for what the server wrote,
 * and bed.server.received for the engine's own mail. The first has to be emptied before a step
 * whose letters are to be counted alone.
 */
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

/**
 * The UID is the same for each meeting made here, so copies in several calendars are told apart by
 * their calendar alone. There is no SEQUENCE, which lets a test see the engine add one.
 */
const meeting = (organizer: string, ...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:test', 'BEGIN:VEVENT', 'UID:meeting']
    .concat('DTSTAMP:20260101T000000Z', 'SUMMARY:Meeting', `ORGANIZER:mailto:${organizer}`)
    .concat('DTSTART:20990105T100000Z', 'DTEND:20990105T110000Z', lines)
    .concat('END:VEVENT', 'END:VCALENDAR', '')
    .join('\r\n');

interface TestTask {
  readonly __cls: string;
  readonly event: Partial<EventJSON>;
  readonly [key: string]: unknown;
}

const guest = (name: string) => `ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:${name}`;

describe.each(['SOGo', 'sabre'] as const)('beside what a colleague shares by %s', manner => {
  const bed = new EngineBed();
  let server: DavServer;
  let office: OfficeDav;
  beforeEach(async () => {
    server = await DavServer.start();
    // The office is set up in front of the running server, so the server has to start first.
    office = await OfficeDav.before(server, manner);
    await server.give(ann, 'personal', { kind: 'calendar', name: 'Own' });
    await server.give(ann, 'friends', { kind: 'contacts', name: 'Own' });
    // A second book of the person's own, so that a new contact has a wrong choice even among
    // these.
    await server.give(ann, 'staff', { kind: 'contacts', name: 'Staff' });
    for (const name of KIMS) {
      await server.give(ann, name, { kind: 'calendar', name });
      await server.give(ann, `${name}_book`, { kind: 'contacts', name });
    }
  });
  afterEach(() => {
    office.stop();
    // Returning the promise makes the runner wait until the server has stopped.
    return server.stop();
  });

  // Waits for one own and four shared calendars, and for two own and four shared books. A task
  // that ran earlier could pick its target before the person's own ones are known.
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
    // The colleague's copies are there before the engine starts, so the invitation meets four
    // events with its UID.
    for (const name of KIMS) await server.request('PUT', `/${ann}/${name}/meeting.ics`, ics);
    const engine = await ready();
    await expect.poll(stored, SOON).toHaveLength(4);
    // In the replacement, $& puts the matched BEGIN:VEVENT back after the new METHOD line.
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
    // One entry proves two things: the answer went into the person's own calendar, and none of the
    // four shared copies took it on.
    expect(accepted.map(({ cid }) => cid)).toEqual([own()]);

    // To delete it declines it, as the server tells her. Only one's own guests need not hear of everything.
    office.letters.length = 0;
    // Without a letter of the engine's own, the REPLY expected below can come from the server
    // alone.
    const deletion = { modelId: accepted[0]!.id, modelName: 'Event', letters: [] };
    await engine.perform('DestroyModelTask', deletion);
    expect(office.letters).toEqual(['REPLY kim@example.org']);
  });

  it('each guest reads of each change once, or not at all', async () => {
    const engine = await ready();
    const [{ aid }] = bed.stored<CalendarJSON>('Calendar') as [CalendarJSON];
    const ben = 'ben@example.org';
    // Looks in the person's own calendar, since the shared ones later hold copies with the same
    // UID.
    const inOwn = () => stored().find(({ cid }) => cid === own());
    /** As windows hand it over, with a letter or, after "Don't Send", without one. */
    const perform = async (change: TestTask, method?: 'REQUEST' | 'CANCEL') => {
      const id = `change-${performance.now()}`;
      const ics = change.event.ics!.replace('BEGIN:VEVENT', `METHOD:${method}\r\n$&`);
      const letter = { id: `${id}-letter`, aid, status: 'local', __cls: 'SendEventInviteTask' };
      const letters = method ? [{ ...letter, ics, subject: method, to: [ben] }] : [];
      // The letter travels inside the change but ends as a task of its own. Both ends are awaited,
      // or read could look before the mail has arrived.
      engine.send({ type: 'queue-task', task: { id, aid, status: 'local', letters, ...change } });
      expect((await engine.endOf(id)).error).toBeUndefined();
      if (method) await engine.endOf(letter.id);
    };
    const save = (event: Partial<EventJSON>, method?: 'REQUEST') =>
      perform({ __cls: 'SyncbackEventTask', calendarId: own(), event }, method);
    // Starts from the text stored last, so each edit builds on what the engine and the server made
    // of the one before.
    const edited = (from: string | RegExp, to: string) => {
      const event = inOwn()!;
      return { ...event, ics: event.ics.replace(from, to) };
    };
    // The received mails are never removed, so this counts those already read, whereas splice
    // empties the office's letters.
    let known = 0;
    const read = () => {
      const ours = bed.server.received.slice(known).map(({ to, message }) => {
        return `${/method=(\w+)/.exec(message.toString())![1]} ${to.join()}`;
      });
      known += ours.length;
      // Both channels give entries of the same form. A guest who was told by the server and by the
      // engine would show up twice.
      return [...office.letters.splice(0), ...ours];
    };

    await save({ ics: meeting(ann, guest(ben), 'LOCATION:Aula') }, 'REQUEST');
    expect(read()).toEqual([`REQUEST ${ben}`]);
    // Kim has a copy.
    for (const name of KIMS) {
      await server.request('PUT', `/${ann}/${name}/meeting.ics`, inOwn()!.ics);
    }
    engine.send({ type: 'sync-calendar' });
    await expect.poll(stored, SOON).toHaveLength(5);
    await save(edited('Aula', 'Turnhalle'), 'REQUEST');
    expect(read()).toEqual([`REQUEST ${ben}`]);
    // Saved without a letter, as after "Don't Send", so neither channel may tell the guest.
    await save(edited('T100000Z', 'T090000Z'));
    expect(read()).toEqual([]);

    const file = new URL(`${ann}/personal/${inOwn()!.id}.ics`, office.url).href;
    const { text } = await server.request('GET', file);
    // A mark left behind would also govern later changes by other programs, such as the one
    // written next.
    expect(text).not.toMatch(/SCHEDULE-(AGENT|FORCE)/);
    // Goes to the server without the engine, as from another program. This time the server has to
    // tell the guest itself.
    await server.request('PUT', file, text.replace('T090000Z', 'T080000Z'));
    expect(read()).toEqual([`REQUEST ${ben}`]);
    engine.send({ type: 'sync-calendar' });
    await expect.poll(() => inOwn()!.ics, SOON).toContain('T080000Z');

    const event = inOwn()!;
    const deletion = { __cls: 'DestroyModelTask', modelId: event.id, modelName: 'Event', event };
    await perform(deletion, 'CANCEL');
    expect(read()).toEqual([`CANCEL ${ben}`]);
    // The four shared copies outlive the deletion of the person's own event, although they have
    // its UID.
    expect(stored()).toHaveLength(4);
  });

  it.each([
    ['moved', { __cls: 'SyncbackEventTask' }],
    ['deleted', { __cls: 'DestroyModelTask' }],
  ])('no guest hears of a meeting that is %s and taken back offline', async (_, { __cls }) => {
    const engine = await ready();
    const [{ aid }] = bed.stored<CalendarJSON>('Calendar') as [CalendarJSON];
    const original = meeting(ann, guest('ben@example.org'));
    await server.request('PUT', `/${ann}/personal/meeting.ics`, original);
    engine.send({ type: 'sync-calendar' });
    await expect.poll(stored, SOON).toHaveLength(1);
    const [event] = stored() as [EventJSON];
    const moved = { ...event, ics: event.ics.replace('T100000Z', 'T090000Z') };
    // From here on the tasks have to wait, so that the change and its undo meet before the server
    // has seen either.
    await server.pause();
    // The change and its letter both carry undoneTaskId, so an undo names the task it takes back
    // in both.
    const queue = (id: string, task: object, undoneTaskId?: string) => {
      const names = { aid, status: 'local', undoneTaskId };
      const letter = { ...names, id: `${id}-letter`, __cls: 'SendEventInviteTask' };
      const letters = [{ ...letter, ics: event.ics, subject: id, to: ['ben@example.org'] }];
      const more = { ...names, id, calendarId: event.cid, letters };
      engine.send({ type: 'queue-task', task: { ...more, ...task } });
    };
    const isDeleted = __cls === 'DestroyModelTask';
    const { ics } = event;
    queue('change', {
      ...{ __cls, event: isDeleted ? event : moved, undoData: { ics } },
      ...{ modelId: event.id, modelName: 'Event' },
    });
    // The local row changes while the server is paused: a moved event has another text, a deleted
    // one has none.
    await expect.poll(() => stored()[0]?.ics, SOON).not.toBe(ics);
    // After a deletion only the text is handed back, without the id of the former event.
    const restored = isDeleted ? { ics } : event;
    queue('undo', { __cls: 'SyncbackEventTask', isUndo: true, event: restored }, 'change');
    await expect.poll(() => stored()[0]?.ics, SOON).toBe(ics);
    office.letters.length = 0;
    await server.resume();
    engine.send({ type: 'sync-calendar' });
    for (const id of ['change', 'undo', 'undo-letter']) {
      expect((await engine.endOf(id)).error).toBeUndefined();
    }
    // Neither the server nor the engine may have written, because for the guests nothing has
    // happened.
    expect([office.letters, bed.server.received]).toEqual([[], []]);
    const { text } = await server.request('GET', `/${ann}/personal/meeting.ics`);
    expect(text).toContain('DTSTART:20990105T100000Z');
  });

  it('guests hear of what the person does with a colleague’s meeting, and of its undo', async () => {
    const engine = await ready();
    const [kims] = KIMS;
    const original = meeting('kim@example.org', guest('ben@example.org'));
    await server.request('PUT', `/${ann}/${kims}/meeting.ics`, original);
    engine.send({ type: 'sync-calendar' });
    await expect.poll(stored, SOON).toHaveLength(1);
    const [event] = stored() as [EventJSON];
    const moved = event.ics.replace('T100000Z', 'T090000Z');
    const numbers: (string | undefined)[] = [];
    // The second step goes back to the first text, as an undo does. All three texts derive from
    // the event as first stored, which has no SEQUENCE, so the rising numbers have to come from a
    // comparison with the server's text.
    for (const [from, to] of [
      [event.ics, moved],
      [moved, event.ics],
      [event.ics, event.ics.replace('END:VEVENT', 'LOCATION:Turnhalle\r\n$&')],
    ]) {
      await engine.perform('SyncbackEventTask', {
        ...{ event: { ...event, ics: to }, calendarId: event.cid, undoData: { ics: from } },
        letters: [],
      });
      numbers.push(/SEQUENCE:(\d)/.exec(stored()[0]!.ics)?.[1]);
    }
    expect(office.letters).toEqual(Array(3).fill('REQUEST ben@example.org'));
    // Their programs pass over what is not newer.
    expect(numbers).toEqual(['1', '2', '3']);
    expect(stored()[0]!.ics).toContain('T100000Z');

    // Read again because the stored text now has number 3, which the restored meeting has to
    // exceed.
    const [{ ics }] = stored() as [EventJSON];
    const deletion = { modelId: event.id, modelName: 'Event', letters: [] };
    await engine.perform('DestroyModelTask', deletion);
    // No id is given, so the meeting comes back from its text alone.
    const restoration = { event: { ics }, calendarId: event.cid, letters: [], isUndo: true };
    await engine.perform('SyncbackEventTask', restoration);
    // The first three letters belong to the changes above. The deletion cancels the meeting, and
    // its undo has to invite the guest again.
    expect(office.letters.slice(3)).toEqual(['CANCEL ben@example.org', 'REQUEST ben@example.org']);
    expect(stored()[0]!.ics).toContain('SEQUENCE:4');
  });

  it('a new contact goes into the person’s own address book', async () => {
    const engine = await ready();
    const vcf = ['BEGIN:VCARD', 'VERSION:3.0', 'FN:Mum', 'END:VCARD', ''].join('\r\n');
    // The task names no address book, so the choice among the six is left to the engine.
    const { error } = await engine.perform('SyncbackContactTask', { contact: { info: { vcf } } });
    expect(error).toBeUndefined();
    const [mum] = bed.stored<ContactRowJSON>('Contact');
    expect(mum?.info).toMatchObject({ href: expect.stringContaining('/friends/') as string });
  });
});
