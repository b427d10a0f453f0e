import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { DavRelay } from '../../testing/dav-relay';
import { DavServer } from '../../testing/dav-server';
import { engineAccount } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type {
  CalendarJSON,
  ContactGroupJSON,
  ContactRowJSON,
  EventJSON,
  TodoJSON,
} from '../model-json';

const SOON = { timeout: 15_000 };
const ann = 'ann@example.org';

const event = (uid: string, ...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:test', 'BEGIN:VEVENT', `UID:${uid}`]
    .concat('DTSTAMP:20260101T000000Z', lines, 'END:VEVENT', 'END:VCALENDAR', '')
    .join('\r\n');
const todo = (uid: string, ...lines: string[]) =>
  event(uid, ...lines).replaceAll('VEVENT', 'VTODO');
const card = (uid: string, ...lines: string[]) =>
  ['BEGIN:VCARD', 'VERSION:3.0', `UID:${uid}`, ...lines, 'END:VCARD', ''].join('\r\n');

const lunch = event('lunch', 'SUMMARY:Lunch', 'DTSTART:20260105T120000Z', 'RRULE:FREQ=DAILY');

describe('calendars and contacts', () => {
  const bed = new EngineBed();
  let server: DavServer;
  beforeEach(async () => void (server = await DavServer.start()));
  afterEach(() => server.stop());

  const start = (url = server.url) =>
    bed.start(engineAccount(bed.server, undefined, { dav_url: url }) as never);
  const titles = (className: string) =>
    bed.stored<{ ics: string }>(className).map(({ ics }) => /SUMMARY:(.*)/.exec(ics)?.[1]);

  it('follow what lies on the server', async () => {
    await server.give(ann, 'office', {
      ...{ kind: 'calendar', name: 'Work' },
      objects: { 'lunch.ics': lunch },
    });
    await server.give(ann, 'errands', {
      ...{ kind: 'tasks', name: 'Errands' },
      objects: { 'bread.ics': todo('bread', 'SUMMARY:Bread', 'DUE;VALUE=DATE:20260105') },
    });
    await server.give(ann, 'friends', {
      ...{ kind: 'contacts', name: 'Friends' },
      objects: {
        'ben.vcf': card('ben', 'FN:Ben Frost', 'EMAIL:ben@example.org', 'EMAIL;TYPE=pref:b@b.org'),
        'team.vcf': card('team', 'FN:Team', 'X-ADDRESSBOOKSERVER-KIND:group').replace(
          'END:',
          'X-ADDRESSBOOKSERVER-MEMBER:urn:uuid:ben\r\nEND:',
        ),
      },
    });
    const engine = await start();
    await expect.poll(() => bed.stored('ContactGroup'), SOON).toHaveLength(1);

    expect(bed.stored<CalendarJSON>('Calendar')).toMatchObject([
      { name: 'Work', read_only: false },
    ]);
    const [stored] = bed.stored<EventJSON>('Event').filter(({ icsuid }) => icsuid === 'lunch');
    expect(stored).toMatchObject({ rs: Date.UTC(2026, 0, 5, 12) / 1000, re: 4102444800 });
    const [task] = bed.stored<TodoJSON>('Todo');
    expect(task).toMatchObject({ title: 'Bread', completed: false });
    const [group] = bed.stored<ContactGroupJSON>('ContactGroup');
    expect(bed.stored<ContactRowJSON>('Contact')).toMatchObject([
      { name: 'Ben Frost', email: 'b@b.org', s: 'carddav', refs: 1, gis: [group!.id] },
    ]);

    const path = `/${encodeURIComponent(ann)}/office/`;
    await server.request('PUT', `${path}tea.ics`, lunch.replace(/[Ll]unch/g, 'Tea'));
    await server.request('DELETE', `${path}lunch.ics`);
    await new Promise(resolve => setTimeout(resolve, 5000));
    engine.send({ type: 'sync-calendar' });
    await expect.poll(() => titles('Event'), SOON).toEqual(['Tea']);
  }, 60_000);

  it('follow also a server that gives no tags', async () => {
    await server.give(ann, 'office', {
      ...{ kind: 'calendar', name: 'Work' },
      objects: { 'lunch.ics': lunch, 'tea.ics': lunch.replace(/lunch/gi, 'Tea') },
    });
    const relay = await DavRelay.before(server.url);
    relay.interfere = async ({ text }, ask) => {
      const answer = await ask();
      const withoutTags = answer.text!.replace(/<(getetag|sync-token)>[^<]*<\/\1>/g, '');
      const isRefused = text.includes('sync-collection');
      return { status: isRefused ? 403 : answer.status, text: withoutTags };
    };
    try {
      const engine = await start(relay.url);
      await expect.poll(() => titles('Event').sort(), SOON).toEqual(['Lunch', 'Tea']);
      await server.request('DELETE', `/${encodeURIComponent(ann)}/office/lunch.ics`);
      engine.send({ type: 'sync-calendar' });
      await expect.poll(() => titles('Event'), SOON).toEqual(['Tea']);
    } finally {
      relay.stop();
    }
  }, 60_000);

  it('do not wait for mail that the server cannot read', async () => {
    const inbox = bed.server.mailbox(ann);
    inbox.write('INBOX', letter('Broken'), { flags: ['\\Seen'] });
    inbox.lock('INBOX', 'Broken');
    await server.give(ann, 'office', { kind: 'calendar', name: 'Work' });
    await start();
    await expect.poll(() => bed.stored('Calendar'), SOON).toMatchObject([{ name: 'Work' }]);
  }, 30_000);

  it('show what takes place long before or after now, and nothing else', async () => {
    const wedding = event('wedding', 'SUMMARY:Wedding', 'DTSTART:20060105T120000Z');
    const objects = { 'wedding.ics': wedding };
    await server.give(ann, 'family', { kind: 'calendar', name: 'Family', objects });
    await start();
    await expect.poll(() => titles('Event'), SOON).toEqual(['Wedding']);
  });

  it('show what the server holds back or forgets to tell, a little later', async () => {
    await server.give(ann, 'office', { kind: 'calendar', name: 'Work' });
    const path = `/${encodeURIComponent(ann)}/office/`;
    const relay = await DavRelay.before(server.url);
    try {
      const first = await start(relay.url);
      await expect.poll(() => bed.stored('Calendar'), SOON).toHaveLength(1);
      let isAsked = false;
      const missing = `<d:response><d:href>${path}lunch.ics</d:href><d:status>HTTP/1.1 404 Not Found</d:status></d:response>`;
      relay.interfere = ({ text }) => {
        if (!text.includes('calendar-multiget')) return undefined;
        isAsked = true;
        return { status: 207, text: `<d:multistatus xmlns:d="DAV:">${missing}</d:multistatus>` };
      };
      await server.request('PUT', `${path}lunch.ics`, lunch);
      const looks = (what: () => unknown) => () => {
        first.send({ type: 'sync-calendar' });
        return what();
      };
      const patiently = { timeout: 30_000, interval: 500 };
      await expect
        .poll(
          looks(() => isAsked),
          patiently,
        )
        .toBe(true);
      relay.interfere = () => undefined;
      await expect
        .poll(
          looks(() => titles('Event')),
          patiently,
        )
        .toEqual(['Lunch']);

      let isListed = false;
      relay.interfere = async ({ text }, ask) => {
        if (!text.includes('sync-collection')) return undefined;
        const answer = await ask();
        isListed = answer.text!.includes('tea.ics');
        return { ...answer, text: answer.text!.replace(/<response>.*<\/response>/s, '') };
      };
      await server.request('PUT', `${path}tea.ics`, lunch.replace(/[Ll]unch/g, 'Tea'));
      await expect
        .poll(
          looks(() => isListed),
          patiently,
        )
        .toBe(true);
      await first.kill();
      // A day later.
      const database = new Sqlite(join(bed.configDir, 'larchfield.db'));
      database.exec('UPDATE EngineDavComparison SET comparedAt = 0');
      database.close();
      await start(relay.url);
      await expect.poll(() => titles('Event').sort(), SOON).toEqual(['Lunch', 'Tea']);
    } finally {
      relay.stop();
    }
  }, 90_000);

  it('keep an event that is made while the server answers what it has', async () => {
    await server.give(ann, 'office', { kind: 'calendar', name: 'Work' });
    await server.give(ann, 'friends', {
      ...{ kind: 'contacts', name: 'Friends' },
      objects: { 'ben.vcf': card('ben', 'FN:Ben Frost') },
    });
    let letGo = () => {};
    const held = new Promise<void>(resolve => (letGo = resolve));
    let isAsked = false;
    const relay = await DavRelay.before(server.url);
    relay.interfere = async ({ text }, ask) => {
      if (!text.includes('sync-collection')) return;
      isAsked = true;
      const answer = await ask();
      await held;
      return answer;
    };
    try {
      const engine = await start(relay.url);
      await expect.poll(() => isAsked, SOON).toBe(true);
      const [calendar] = bed.stored<CalendarJSON>('Calendar');
      await engine.perform('SyncbackEventTask', {
        ...{ event: { ics: lunch }, calendarId: calendar!.id },
      });
      letGo();
      // Address books come after all calendars.
      await expect.poll(() => bed.stored('Contact'), SOON).toHaveLength(1);
      expect(titles('Event')).toEqual(['Lunch']);
    } finally {
      relay.stop();
    }
  }, 60_000);
});
