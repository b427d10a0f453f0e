/*
 * Checks which copy of a meeting is shown, and which copies go when it is deleted, for a person
 * who has two accounts. The tests put rows into a test database that the hub hands out as its
 * `DatabaseStore`, then pass just some of them to the functions, so a result with an id that was
 * not passed must have been read from there. Rows are told apart by id: the account's id in the
 * first tests, the calendar's in those about a colleague.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../testing/client-hub';
import { ModelDatabase } from '../../../testing/model-database';
import { Account } from '../flux/models/account';
import { Calendar } from '../flux/models/calendar';
import { Event } from '../flux/models/event';
import type { ExportsHub } from '../global/hub';
import { copiesOfOwnGuests, copiesThatCount } from './organizers-copies';

let database: ModelDatabase;
beforeEach(() => {
  database = new ModelDatabase();
  installHubForAccounts(
    [
      new Account({ id: 'a1', emailAddress: 'ann@example.org' }),
      new Account({ id: 'a2', emailAddress: 'ann@work.example.org' }),
    ],
    { DatabaseStore: database as unknown as ExportsHub['DatabaseStore'] },
  );
});
afterEach(() => database.close());

/**
 * The account's id is also the id of the row and of its calendar. So an expected `a2` means the
 * copy in the second account, and hiding `a2` hides that account's calendar. All copies share the
 * UID, by which they are found.
 */
const meeting = (accountId: string, organizer: string) => {
  const people = [`ORGANIZER:mailto:${organizer}`, 'ATTENDEE:mailto:cleo@example.org'];
  const lines = ['BEGIN:VEVENT', 'UID:1', ...people, 'END:VEVENT'];
  const ics = ['BEGIN:VCALENDAR', ...lines, 'END:VCALENDAR'].join('\r\n');
  return new Event({ id: accountId, accountId, calendarId: accountId, icsuid: '1', ics });
};

// The organizer's copy was moved to another month.
it.each([
  ['their other account', 'ann@work.example.org', [], ['a1', 'a2']],
  ['their other account, whose calendar is hidden', 'ann@work.example.org', ['a2'], ['a1']],
  ['somebody else', 'ben@example.org', [], ['a1']],
])('finds the copy that counts when %s has invited the person', async (_, by, hidden, expected) => {
  // Both copies are stored, but only the guest's is passed below, as when the organizer's lies
  // outside the time span that was read.
  const [guests, organizers] = [meeting('a1', by), meeting('a2', by)];
  database.persist(guests, organizers);
  const rows = await copiesThatCount([guests], [], hidden);
  expect(rows.map(({ id }) => id)).toEqual(expected);
});

it.each([
  ['their own', 'ann@example.org', ['a2']],
  ['somebody else’s', 'ben@example.org', []],
])('finds the copy in a second account of a meeting that is %s', async (_, by, expected) => {
  const [organizers, guests] = [meeting('a1', by), meeting('a2', by)];
  database.persist(organizers, guests);
  expect((await copiesOfOwnGuests(organizers)).map(({ id }) => id)).toEqual(expected);
  // Whoever deletes the invitation alone does not call off the meeting.
  expect(await copiesOfOwnGuests(guests)).toEqual([]);
});

it('goes on with what is known when the database cannot be read', async () => {
  const invited = meeting('a1', 'ann@work.example.org');
  // The throw happens inside an async function, so it arrives as a rejected promise, and the rows
  // already known are returned.
  vi.spyOn(database, 'findAll').mockImplementation(() => {
    throw new Error('The reader has ended');
  });
  expect(await copiesThatCount([invited], [], [])).toEqual([invited]);
});

describe('beside the calendar of a colleague', () => {
  const calendar = (name: string, members: object = {}) =>
    new Calendar({ id: name, name, accountId: 'a1', ...members });
  const calendars = [
    calendar('feasts', { readOnly: true }),
    calendar('kim', { isOthers: true, order: -1 }),
    calendar('own'),
  ];
  const copyIn = (calendarId: string, organizer: string) =>
    Object.assign(meeting('a1', organizer), { id: calendarId, calendarId });

  it.each([
    ['shows one’s own copy first', 'kim@example.org', ['kim', 'feasts', 'own'], 'own feasts kim'],
    ['leaves out hers of one’s own meeting', 'ann@example.org', ['kim', 'own'], 'own'],
    ['knows that one has moved one’s own meeting away', 'ann@example.org', ['kim'], 'own'],
  ])('%s', async (_, organizer, found, shown) => {
    const copies = ['kim', 'feasts', 'own'].map(name => copyIn(name, organizer));
    // Without this filter the last case would also find the copy in `feasts`: it lies in the
    // organizer's account and is no colleague's, so the result would be `own feasts`.
    database.persist(...copies.filter(({ id }) => id !== 'feasts'));
    const rows = copies.filter(({ id }) => found.includes(id));
    const counting = await copiesThatCount(rows, calendars, []);
    expect(counting.map(({ id }) => id).join(' ')).toBe(shown);
  });

  it('deletes nothing there with the person’s own meeting', async () => {
    // Clones are stored because the other tests share these calendars, which belong to `a1`.
    database.persist(...calendars.map(each => Object.assign(each.clone(), { accountId: 'a2' })));
    // Account and organizer alone would make this a guest's copy to delete; only its calendar, a
    // colleague's, keeps it out.
    const hers = Object.assign(copyIn('kim', 'ann@example.org'), { accountId: 'a2' });
    database.persist(hers);
    expect(await copiesOfOwnGuests(copyIn('own', 'ann@example.org'))).toEqual([]);
  });
});
