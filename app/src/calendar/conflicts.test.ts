import { afterEach, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../testing/client-hub';
import { ModelDatabase } from '../../../testing/model-database';
import { Event } from '../flux/models/event';
import type { DatabaseChangeRecord } from '../flux/stores/database-change-record';
import type { ExportsHub } from '../global/hub';
import { watchConflicts } from './conflicts';
import { readInvitation } from './invitation';

const database = new ModelDatabase();
afterEach(() => database.close());

const meeting = (uid: string, ...lines: string[]) => {
  const times = ['DTSTART:20270105T090000Z', 'DTEND:20270105T100000Z'];
  const event = ['BEGIN:VEVENT', `UID:${uid}`, ...times, ...lines, 'END:VEVENT'];
  return ['BEGIN:VCALENDAR', ...event, 'END:VCALENDAR'].join('\r\n');
};

it('counts anew whenever a calendar has changed', async () => {
  let tell: (change: Partial<DatabaseChangeRecord>) => void = () => {};
  const listen = (listener: typeof tell) => void (tell = listener);
  const DatabaseStore = Object.assign(database, {
    listen,
  }) as unknown as ExportsHub['DatabaseStore'];
  installHubForAccounts([], { DatabaseStore });
  const book = (uid: string, ...lines: string[]) => {
    const start = Date.parse('2027-01-05T09:00Z') / 1000;
    const span = { recurrenceStart: start, recurrenceEnd: start + 3600 };
    database.persist(new Event({ id: uid, icsuid: uid, ics: meeting(uid, ...lines), ...span }));
    tell({ objectClass: 'Event' });
  };
  const counts: number[] = [];
  const invitation = readInvitation(meeting('invited'))!;
  const stop = watchConflicts(invitation, count => counts.push(count));
  await vi.waitFor(() => expect(counts).toEqual([0]));
  book('birthday', 'TRANSP:TRANSPARENT');
  book('other');
  await vi.waitFor(() => expect(counts).toEqual([0, 1]), { timeout: 3000 });

  stop();
  // While no invitation is in sight.
  book('third');
  const seenLater = new Promise(found => void watchConflicts(invitation, found));
  expect(await seenLater).toBe(2);
  expect(counts).toEqual([0, 1]);
});
