/*
 * Changes a meeting through the engine and counts the invitations that reach the mail server. Each
 * change is a queued calendar task that carries its letter along, and the letter may leave only
 * once the calendar server has taken the change. To get between these two steps, the tests pause
 * the calendar server, let it refuse passwords, cut off SMTP or end the engine. Subjects carry the
 * name of the change, so the list of received mail tells which changes were announced.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { DavServer } from '../../testing/dav-server';
import { engineAccount, type TestEngine } from '../../testing/engine';
import { EngineBed } from '../../testing/engine-bed';
import type { CalendarJSON, EventJSON, TaskJSON } from '../model-json';

const SOON = { timeout: 20_000 };
const ann = 'ann@example.org';
const bed = new EngineBed();
let server: DavServer;
beforeEach(async () => {
  server = await DavServer.start();
  await server.give(ann, 'office', { kind: 'calendar', name: 'Work' });
});
afterEach(() => server.stop());

/**
 * The hour must have two digits, as it goes into the times as it is: 11 gives 11:00 to 11:30 with
 * sequence 11. Later versions therefore need a higher hour.
 */
const meeting = (hour: number) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:test', 'BEGIN:VEVENT', 'UID:meeting']
    .concat('DTSTAMP:20260101T000000Z', `SEQUENCE:${hour}`, 'SUMMARY:Meeting')
    .concat(`DTSTART:20990105T${hour}0000Z`, `DTEND:20990105T${hour}3000Z`)
    .concat(`ORGANIZER:mailto:${ann}`, 'ATTENDEE:mailto:ben@example.org')
    .concat('END:VEVENT', 'END:VCALENDAR', '')
    .join('\r\n');

const ready = async () => {
  const settings = { dav_url: server.url };
  const engine = await bed.start(engineAccount(bed.server, undefined, settings) as never);
  await expect.poll(() => bed.stored<CalendarJSON>('Calendar'), SOON).toHaveLength(1);
  return engine;
};

/** As a window does that nobody looks at any more afterwards. */
const change = (
  engine: TestEngine,
  id: string,
  { ics, ...event }: Partial<EventJSON>,
  undoneTaskId?: string,
) => {
  const [{ aid, id: calendarId }] = bed.stored<CalendarJSON>('Calendar') as [CalendarJSON];
  // The id has to begin with that of the change and a hyphen, or lettersOf drops the letter. `$&`
  // puts the matched BEGIN:VEVENT back behind the added method.
  const letter = {
    ...{ id: `${id}-letter`, aid, status: 'local', __cls: 'SendEventInviteTask' },
    ...{ ics: ics!.replace('BEGIN:VEVENT', 'METHOD:REQUEST\r\n$&') },
    ...{ subject: `Invitation ${id}`, to: ['ben@example.org'], undoneTaskId },
  };
  const task = { id, aid, calendarId, event: { ics, ...event }, letters: [letter], undoneTaskId };
  const __cls = 'SyncbackEventTask';
  engine.send({ type: 'queue-task', task: { ...task, status: 'local', __cls } });
  return letter;
};
const received = () =>
  bed.server.received.map(({ message }) => /^Subject: (.*)\r$/m.exec(message.toString())![1]);

it('leave once the server has the change, though nobody asks for them', async () => {
  const engine = await ready();
  change(engine, 'made', { ics: meeting(10) });
  await expect.poll(received, SOON).toEqual(['Invitation made']);
  const [{ id }] = bed.stored<EventJSON>('Event') as [EventJSON];

  // The engine ends in the moment in which the change is done.
  bed.server.smtp.network.offline = true;
  // Holds the change back until it is seen in the database. SMTP is off already, so the letter
  // cannot slip out once the calendar goes on.
  await server.pause();
  const letter = change(engine, 'moved', { id, ics: meeting(11) });
  await engine.waitForObject<TaskJSON>('Task', task => task.id === 'moved');
  await server.resume();
  engine.send({ type: 'sync-calendar' });
  const row = await engine.endOf('moved');
  await engine.kill('SIGKILL');
  // The row keeps only the ids of its letters, as namesOfLetters gives them.
  expect(row['letters']).toEqual([{ id: letter.id }]);
  expect(received()).toHaveLength(1);

  bed.server.smtp.network.offline = false;
  const next = await ready();
  await expect.poll(received, SOON).toEqual(['Invitation made', 'Invitation moved']);
  // A page that was loaded before the update asks for it as well.
  next.send({ type: 'queue-task', task: letter });
  // The calendar has no such event, so the change fails and its letter must not leave.
  change(next, 'refused', { id: 'no such event', ics: meeting(12) });
  expect((await next.endOf('refused')).error).toBeDefined();
  change(next, 'moved again', { id, ics: meeting(13) });
  await expect.poll(received, SOON).toContain('Invitation moved again');
  // Made, moved and moved again: the letter that was queued a second time has gone out once.
  expect(received()).toHaveLength(3);
}, 120_000);

it('say nothing of a change that was taken back before the server had it', async () => {
  const engine = await ready();
  change(engine, 'made', { ics: meeting(10) });
  await expect.poll(received, SOON).toEqual(['Invitation made']);
  const [{ id }] = bed.stored<EventJSON>('Event') as [EventJSON];
  await server.pause();
  change(engine, 'moved', { id, ics: meeting(11) });
  // Undoes "moved" while the calendar server has neither of the two.
  change(engine, 'back', { id, ics: meeting(12) }, 'moved');
  await engine.waitForObject<TaskJSON>('Task', task => task.id === 'back');
  await server.resume();
  engine.send({ type: 'sync-calendar' });
  // Both letters have to end, though unsent; only then is the count below final.
  for (const name of ['moved-letter', 'back-letter']) await engine.endOf(name);
  expect(received()).toHaveLength(1);
}, 60_000);

it('wait with a change while only the calendar server refuses the password', async () => {
  const engine = await ready();
  change(engine, 'made', { ics: meeting(10) });
  await expect.poll(received, SOON).toEqual(['Invitation made']);
  const [{ id }] = bed.stored<EventJSON>('Event') as [EventJSON];

  // Every login to the calendar now needs another password, while the mail account stays as it
  // was.
  await server.setPasswords(() => 'another');
  const refused = async (name: string, hour: number, undoneTaskId?: string) => {
    change(engine, name, { id, ics: meeting(hour) }, undoneTaskId);
    expect((await engine.endOf(name)).error).toMatchObject({ key: 'login-refused' });
  };
  // The second takes back the first, so only the change to 13 is left to be announced.
  await refused('mistaken', 11);
  await refused('taken back', 12, 'mistaken');
  await refused('moved', 13);
  await engine.kill();
  expect(received()).toHaveLength(1);

  await server.setPasswords(({ password }) => password);
  const next = await ready();
  // After the restart with the right password "moved" goes out by itself, and nothing is heard of
  // "mistaken" or "taken back".
  await expect.poll(received, SOON).toEqual(['Invitation made', 'Invitation moved']);
  change(next, 'moved again', { id, ics: meeting(14) });
  await expect.poll(received, SOON).toContain('Invitation moved again');
  expect(received()).toHaveLength(3);
}, 120_000);
