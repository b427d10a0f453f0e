/*
 * Plays invitations through an engine that stands between a mail server and a CalDAV server. Each
 * test starts an engine with one calendar, lets an invitation arrive by mail where it needs one,
 * and gives the engine tasks that answer, save or send meetings. The outcome is read from the
 * events the engine has stored, from the calendar text on the server and from the letters that the
 * mail server received. Some tests pause the calendar server, or write to it directly as another
 * program would, to bring the three out of step.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { DavServer } from '../../testing/dav-server';
import { engineAccount } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { CalendarJSON, EventJSON, MessageJSON } from '../model-json';

/**
 * Given to expect.poll, which by itself gives up after one second.
 */
const SOON = { timeout: 15_000 };
const ann = 'ann@example.org';

/**
 * The further lines go inside the event, after the organizer. Noon in Berlin in January is 11:00
 * UTC, which the recurrence ids below rely on. The empty last item gives the text its closing line
 * break. Tests that put the text into a calendar cut the METHOD line out first, because that line
 * belongs to letters and not to stored events.
 */
const meeting = (method: string, ...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:test', `METHOD:${method}`, 'BEGIN:VEVENT']
    .concat('UID:meeting', 'DTSTAMP:20260101T000000Z', 'SUMMARY:Meeting')
    .concat(
      'DTSTART;TZID=Europe/Berlin:20260105T120000',
      'DTEND;TZID=Europe/Berlin:20260105T130000',
    )
    .concat('LOCATION:Room 4', 'ORGANIZER:mailto:ben@example.org', lines)
    .concat('END:VEVENT', 'END:VCALENDAR', '')
    .join('\r\n');

const invited = 'ATTENDEE;PARTSTAT=NEEDS-ACTION;RSVP=TRUE:mailto:ann@example.org';

describe('invitations', () => {
  const bed = new EngineBed();
  let server: DavServer;
  beforeEach(async () => {
    server = await DavServer.start();
    // The single calendar of the account, so that the tests can take the first one stored and need
    // not search.
    await server.give(ann, 'office', { kind: 'calendar', name: 'Work' });
  });
  afterEach(() => server.stop());

  // Waits until the engine has stored the calendar, since many tests read its id straight away and
  // the others count on a place for the event.
  const ready = async () => {
    const settings = { dav_url: server.url };
    const engine = await bed.start(engineAccount(bed.server, undefined, settings) as never);
    await expect.poll(() => bed.stored<CalendarJSON>('Calendar'), SOON).toHaveLength(1);
    return engine;
  };
  // Undefined until the engine has fetched the letter, which is what arrive waits for.
  const message = () =>
    bed.stored<MessageJSON>('Message').find(({ subject }) => subject === 'Come!');
  // Delivers a letter with a plain part and the invitation as an attached file, and returns once
  // the engine has stored it, so that its id can go into a task.
  const arrive = async (ics: string) => {
    const headers = ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=b'];
    const parts = `--b\r\nContent-Type: text/plain\r\n\r\nCome!\r\n--b\r\nContent-Type: text/calendar; name=invite.ics\r\nContent-Disposition: attachment; filename=invite.ics\r\n\r\n${ics}\r\n--b--`;
    bed.server.deliver(ann, letter('Come!', { headers, text: parts }));
    await expect.poll(message, SOON).toBeDefined();
  };

  it('that are accepted stand in the calendar, and the organizer hears of it once', async () => {
    const engine = await ready();
    // Cleo stands in the invitation but not in the answer. Finding her in the stored event below
    // shows that it was made from the letter, with just Ann's answer changed.
    await arrive(meeting('REQUEST', invited, 'ATTENDEE:mailto:cleo@example.org'));
    const answer = meeting('REPLY', 'ATTENDEE;PARTSTAT=ACCEPTED:mailto:ann@example.org');
    const done = await engine.perform('EventRSVPTask', {
      ...{ ics: answer, icsRSVPStatus: 'ACCEPTED', to: 'ben@example.org' },
      ...{ subject: 'Accepted: Meeting', messageId: message()!.id },
    });
    expect(done.error).toBeUndefined();
    const [event] = bed.stored<EventJSON>('Event');
    // Long lines are folded with a line break and a space, which could split the address; they are
    // joined again before the search.
    expect(event!.ics.replace(/\r\n /g, '')).toMatch(/PARTSTAT=ACCEPTED.*ann@example.org/);
    expect(event!.ics).toContain('cleo@example.org');
    expect(event!.ics).not.toContain('METHOD');

    expect(bed.server.received).toHaveLength(1);
    const [{ from, to, message: bytes }] = bed.server.received as [(typeof bed.server.received)[0]];
    expect([from, to]).toEqual([ann, ['ben@example.org']]);
    const text = bytes.toString();
    expect(text).toMatch(/Content-Type: text\/calendar; charset=utf-8; method=REPLY/i);
    expect(text).toContain('filename=invite.ics');
    // The sign between the two hours may be encoded in the letter, so the pattern accepts a run
    // without spaces there.
    expect(text).toMatch(/2026-01-05 12:00 =?\S* ?13:00 \(Europe\/Berlin\)/);
    // The copy in the Sent folder may come after the task has ended, hence the wait.
    await expect.poll(() => bed.onServer('Sent'), SOON).toHaveLength(1);
  }, 60_000);

  it('are answered while the calendar server is away, which hears of it later', async () => {
    const engine = await ready();
    // Under an alias that only the client knows.
    const alias = 'hello@ann.example';
    await arrive(meeting('REQUEST', `ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:${alias}`));
    await server.pause();
    const answer = meeting('REPLY', `ATTENDEE;PARTSTAT=ACCEPTED:mailto:${alias}`);
    // Queued and not awaited, because the task cannot end while the calendar server is paused.
    const task = engine.queue('EventRSVPTask', {
      ...{ ics: answer, icsRSVPStatus: 'ACCEPTED', to: 'ben@example.org' },
      ...{ subject: 'Accepted: Meeting', messageId: message()!.id },
    });
    // The organizer's letter has to go out during the pause. The server resumes only after this
    // line, so a task that wrote to the calendar first would fail here.
    await expect.poll(() => bed.server.received, { timeout: 40_000 }).toHaveLength(1);
    await server.resume();
    engine.send({ type: 'sync-calendar' });
    await engine.endOf(task, 40_000);
    expect((await server.request('GET', `${ann}/office/`)).text).toContain('PARTSTAT=ACCEPTED');
    // Still one letter: finishing the calendar part later must not send the answer again.
    expect(bed.server.received).toHaveLength(1);
  }, 90_000);

  it('are answered while other changes wait for the calendar server', async () => {
    const engine = await ready();
    const calendarId = bed.stored<CalendarJSON>('Calendar')[0]!.id;
    // Gives the meeting another UID, so that the person's own event and the two answered ones are
    // different meetings.
    const named = (uid: string, ics: string) => ics.replace('UID:meeting', `UID:${uid}`);
    // Without an id the task makes a new event; with one it changes that event.
    const save = (summary: string, event: object = {}) => {
      const ics = named('own', meeting('PUBLISH')).replace('SUMMARY:Meeting', `SUMMARY:${summary}`);
      return engine.queue('SyncbackEventTask', { event: { ...event, ics }, calendarId });
    };
    // Has to end before the pause, since the id of the stored event is needed for the changes that
    // follow.
    await engine.endOf(save('Tea'));
    await server.pause();
    const [{ id }] = bed.stored<EventJSON>('Event') as [EventJSON];
    // No message is named, and the calendar has no event with these UIDs, so the letter to the
    // organizer is all that these answers leave behind.
    const answers = (uid: string) =>
      engine.queue('EventRSVPTask', {
        ...{ ics: named(uid, meeting('REPLY', invited)), icsRSVPStatus: 'DECLINED' },
        ...{ to: 'ben@example.org', subject: `Declined: ${uid}`, messageId: '' },
      });
    // The two changes are queued first and cannot be finished during the pause. Both answers must
    // pass them, which the two letters awaited next prove.
    const tasks = [save('Late tea', { id }), save('Later tea', { id }), answers('a'), answers('b')];
    await expect.poll(() => bed.server.received, { timeout: 60_000 }).toHaveLength(2);
    await server.resume();
    engine.send({ type: 'sync-calendar' });
    for (const task of tasks) expect((await engine.endOf(task, 40_000)).error).toBeUndefined();
    // Of two changes to the same event the one queued last has to stand, also after the wait.
    expect((await server.request('GET', `${ann}/office/`)).text).toContain('SUMMARY:Later tea');
    // Declining "a" and "b" has added nothing to the calendar; the one event is the person's own.
    expect(bed.stored('Event')).toHaveLength(1);
  }, 120_000);

  it('to one date of a series leave its other dates as they are', async () => {
    const engine = await ready();
    const series = meeting('REQUEST', 'RRULE:FREQ=WEEKLY', 'SEQUENCE:1', invited);
    const calendarId = bed.stored<CalendarJSON>('Calendar')[0]!.id;
    // What the calendar holds has no METHOD, and Ann has accepted the whole series already. That
    // lets the end of the test see whether declining single dates touches the answer to the
    // others.
    const ics = series.replace('METHOD:REQUEST\r\n', '').replace('NEEDS-ACTION', 'ACCEPTED');
    await engine.perform('SyncbackEventTask', { event: { ics }, calendarId });
    // Without an invitation: the person has just deleted that date.
    await engine.perform('EventRSVPTask', {
      ...{ ics: meeting('REPLY', 'RECURRENCE-ID:20260119T110000Z', invited), messageId: '' },
      ...{ icsRSVPStatus: 'DECLINED', to: 'ben@example.org', subject: 'Declined: Meeting' },
    });
    // The same moment, in another zone.
    const date = ['RECURRENCE-ID:20260112T110000Z', 'SEQUENCE:2', invited];
    // Moves start and end from 5 to 13 January, while the recurrence id still names 12 January,
    // the date that is replaced. The pattern ends in T1, so it matches 12:00 and 13:00 alike.
    await arrive(meeting('REQUEST', ...date).replaceAll(':20260105T1', ':20260113T1'));
    // This reply still has the start of 5 January, so the 13 January expected below can only come
    // from the letter that arrived.
    await engine.perform('EventRSVPTask', {
      ...{ ics: meeting('REPLY', ...date), icsRSVPStatus: 'DECLINED', to: 'ben@example.org' },
      ...{ subject: 'Declined: Meeting', messageId: message()!.id },
    });
    const { text } = await server.request('GET', `${ann}/office/`);
    // Splitting at each event gives the calendar's head first, then one piece for each event. A
    // third event would land in the last list.
    const [, first, second, ...others] = text.replace(/\r\n /g, '').split('BEGIN:VEVENT');
    // The server's order of the two is left open; the one with the repeat rule is the series.
    const [all, moved] = first!.includes('RRULE') ? [first, second] : [second, first];
    expect(all).toMatch(/PARTSTAT=ACCEPTED[^]*RRULE/);
    expect(moved).toMatch(/PARTSTAT=DECLINED/);
    expect(moved).toContain('DTSTART;TZID=Europe/Berlin:20260113T120000');
    // The declined 19 January, of which there was no invitation, must not have become an event of
    // its own.
    expect(others).toEqual([]);
  }, 60_000);

  it('are declined in the calendar also when that has them only now', async () => {
    const engine = await ready();
    const ics = meeting('REQUEST', invited).replace('METHOD:REQUEST\r\n', '');
    await arrive(meeting('REQUEST', invited));
    // Put on the server after the letter has arrived and without asking the engine to sync, as a
    // phone would do it. The answer has to find the event by its UID even if the engine has not
    // read it yet.
    await server.request('PUT', `${ann}/office/from-phone.ics`, ics);
    await engine.perform('EventRSVPTask', {
      ics: meeting('REPLY', 'ATTENDEE;PARTSTAT=DECLINED:mailto:ann@example.org'),
      ...{ icsRSVPStatus: 'DECLINED', to: 'ben@example.org', subject: 'Declined: Meeting' },
      messageId: message()!.id,
    });
    // Asks for the very file the phone made: the answer belongs into that one, not into a second
    // event with the same UID.
    const { text } = await server.request('GET', `${ann}/office/from-phone.ics`);
    expect(text).toContain('PARTSTAT=DECLINED');
  }, 60_000);

  it('from others than its organizer leave a meeting as it is', async () => {
    const engine = await ready();
    const calendarId = bed.stored<CalendarJSON>('Calendar')[0]!.id;
    // Ann organizes this meeting herself. The letter below has the same UID but comes from Ben.
    const own = meeting('REQUEST').replace('METHOD:REQUEST\r\n', '').replace('ben@', 'ann@');
    await engine.perform('SyncbackEventTask', { event: { ics: own }, calendarId });
    // The higher sequence would make this the newer version of the meeting if its organizer were
    // the same.
    const others = meeting('REQUEST', 'SEQUENCE:9', invited).replace(
      'SUMMARY:Meeting',
      'SUMMARY:Party',
    );
    await arrive(others);
    await engine.perform('EventRSVPTask', {
      ...{ ics: others, icsRSVPStatus: 'ACCEPTED', to: 'ben@example.org' },
      ...{ subject: 'Accepted: Party', messageId: message()!.id },
    });
    // Exactly one event with its old title: the stranger's version has neither replaced it nor
    // been added beside it.
    expect(bed.stored<EventJSON>('Event').map(({ ics }) => ics)).toEqual([
      expect.stringContaining('SUMMARY:Meeting'),
    ]);
    // Ben still gets his answer; only the calendar is left alone.
    expect(bed.server.received).toHaveLength(1);
  }, 60_000);

  it('go to nobody whom the calendar server has invited', async () => {
    const engine = await ready();
    // SCHEDULE-STATUS is what a calendar server writes at an attendee to whom it has seen itself.
    const served = 'ATTENDEE;SCHEDULE-STATUS=1.2:mailto:cleo@example.org';
    // By the server's own name for her.
    const alsoServed = 'ATTENDEE;EMAIL="eva@example.org";SCHEDULE-STATUS=1.2:/a1/principal/';
    // Dan has no such mark, so of the three he alone needs a letter from the engine.
    const ics = meeting('REQUEST', served, alsoServed, 'ATTENDEE:mailto:dan@example.org');
    const to = ['cleo@example.org', 'dan@example.org', 'eva@example.org'];
    const calendarId = bed.stored<CalendarJSON>('Calendar')[0]!.id;
    await engine.perform('SyncbackEventTask', { event: { ics }, calendarId });
    await engine.perform('SendEventInviteTask', {
      ...{ ics, subject: 'Invitation: Meeting', to },
    });
    // Eva's attendee line has a path in place of a mail address, so she can be recognized by its
    // EMAIL parameter alone.
    expect(bed.server.received.map(({ to }) => to)).toEqual([['dan@example.org']]);
    // The mark is between the calendar server and the organizer, and is taken out of what guests
    // receive.
    expect(bed.server.received[0]!.message.toString()).not.toContain('SCHEDULE-STATUS');

    // Nor is anybody told twice that it will not take place, or at all while it still does.
    const cancellation = {
      ...{ ics: ics.replace('REQUEST', 'CANCEL'), subject: 'Cancelled: Meeting', to },
    };
    // The event still stands in the calendar, so this cancellation ends without a letter and the
    // count stays at one.
    await engine.perform('SendEventInviteTask', cancellation);
    expect(bed.server.received).toHaveLength(1);
    const [{ id: modelId }] = bed.stored<EventJSON>('Event') as [EventJSON];
    await engine.perform('DestroyModelTask', { modelId, modelName: 'Event' });
    // The same cancellation again, now that the event is deleted: this time Dan hears of it, and
    // still neither Cleo nor Eva.
    await engine.perform('SendEventInviteTask', cancellation);
    expect(bed.server.received.slice(1).map(({ to }) => to)).toEqual([['dan@example.org']]);
  }, 60_000);

  it('tell the hour that stands, where another program has moved the meeting as well', async () => {
    const engine = await ready();
    const guest = 'ATTENDEE:mailto:dan@example.org';
    const ics = meeting('REQUEST', 'RRULE:FREQ=WEEKLY', guest).replace('METHOD:REQUEST\r\n', '');
    await server.request('PUT', `${ann}/office/meeting.ics`, ics);
    engine.send({ type: 'sync-calendar' });
    await expect.poll(() => bed.stored<EventJSON>('Event'), SOON).toHaveLength(1);
    const [known] = bed.stored<EventJSON>('Event') as [EventJSON];
    // Changes the first T120000, which is the start; the end stays at 13:00. The sequence marks
    // the version as a later one.
    const at = (hour: number) =>
      ics.replace('T120000', `T${hour}0000`).replace('SUMMARY', 'SEQUENCE:1\r\nSUMMARY');
    // The other program moves the start to 10:00 and raises no sequence. The engine is not told,
    // so the change that follows starts from the 12:00 it knows.
    await server.request('PUT', `${ann}/office/meeting.ics`, at(10).replace('SEQUENCE:1\r\n', ''));
    // The person moves the same start from 12:00 to 11:00, and undoData tells what it was before.
    // With 10:00 on the server, the two changes collide.
    const change = { event: { ...known, ics: at(11) }, undoData: { ics: known.ics } };
    await engine.perform('SyncbackEventTask', { ...change, calendarId: known.cid });
    // One letter for the series and one for a single date. In the second, a recurrence id takes
    // the place of the repeat rule; 09:00 UTC is 10:00 in Berlin, the hour that stands on the
    // server.
    const letters = [at(11), at(11).replace(/RRULE.*/, 'RECURRENCE-ID:20260105T090000Z')];
    for (const letter of letters) {
      await engine.perform('SendEventInviteTask', {
        ics: letter.replace('BEGIN:VEVENT', 'METHOD:REQUEST\r\nBEGIN:VEVENT'),
        ...{ subject: 'Invitation: Meeting', to: ['dan@example.org'] },
      });
    }
    const texts = bed.server.received.map(({ message }) => message.toString());
    // Both letters were handed over with 11:00, but must name 10:00, the hour at which the
    // calendar now has the meeting.
    expect(texts).toEqual(letters.map(() => expect.stringMatching(/2026-01-05 10:00/)));
  }, 60_000);

  it('tell only those of an undo who have heard of the change', async () => {
    const engine = await ready();
    const ics = meeting('REQUEST', 'ATTENDEE:mailto:dan@example.org');
    const [{ aid, id: calendarId }] = bed.stored<CalendarJSON>('Calendar') as [CalendarJSON];
    // Sends the task by hand to choose its id, since the ids carry the link: the letter of a
    // change "told" is "told-letter", and its undo names "told" as undoneTaskId.
    const tell = async (id: string, undoneTaskId?: string) => {
      const letter = { ics, subject: 'Invitation: Meeting', to: ['dan@example.org'] };
      const names = { id, undoneTaskId, __cls: 'SendEventInviteTask' };
      engine.send({
        type: 'queue-task',
        task: { ...letter, ...names, aid, status: 'local' },
      });
      await engine.endOf(id);
    };
    // No letter "refused-letter" has gone out, so there is nobody to whom the undo would be news.
    await tell('undo-of-refused-letter', 'refused');
    // Here the undo overtakes the letter: the change "early" is taken back before "early-letter"
    // is queued. Neither that letter nor the one for its undo may then be sent.
    const undo = { event: { ics }, calendarId, undoneTaskId: 'early' };
    await engine.perform('SyncbackEventTask', undo);
    await tell('early-letter');
    await tell('undo-of-early-letter', 'early');
    expect(bed.server.received).toEqual([]);
    await tell('told-letter');
    await tell('undo-of-told-letter', 'told');
    // The letter and the one for its undo: whoever was told of the change must also hear that it
    // is taken back.
    expect(bed.server.received).toHaveLength(2);
  }, 60_000);
});
