/*
 * Checks the counting, the rates and the lines of the report on messages made by hand. Days, hours
 * and the written date all come from local time, so the zone is fixed to Berlin for the whole run
 * and put back afterwards. The tests build their mail with one helper, which takes the direction
 * of a message from its tracking data.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../../testing/client-hub';
import { Account } from '../../../../src/flux/models/account';
import { Contact } from '../../../../src/flux/models/contact';
import { Message } from '../../../../src/flux/models/message';
import { MessageCounts, percentage } from './metrics';
import { reportLine } from './report';

vi.mock('quenby-exports', () => ({
  Tracking: { OPEN_TRACKING_ID: 'open-tracking', LINK_TRACKING_ID: 'link-tracking' },
}));

const zone = process.env.TZ;
// The account has Ann's address, which is what makes her messages count as sent and Bob's as
// received.
beforeAll(() => {
  process.env.TZ = 'Europe/Berlin';
  installHubForAccounts([new Account({ id: 'ann', emailAddress: 'ann@example.org' })]);
});
afterAll(() => {
  // Assigning undefined to an environment variable would store the word "undefined", so a zone
  // that was not set has to be deleted.
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
});

const ann = () => new Contact({ name: 'Ann', email: 'ann@example.org' });
const bob = () => new Contact({ name: 'Bob "B" Lee', email: 'bob@example.org' });
const start = () => new Date('2024-03-30T00:01:00+01:00');

/**
 * Null tracking stands for a message from Bob to Ann. An object, even an empty one, stands for one
 * that Ann sent, so {} is a sent message without tracking.
 */
function message(date: string, threadId: string, tracking: object | null, subject = 'Offer') {
  const isSent = tracking !== null;
  const [from, to] = isSent ? [ann(), bob()] : [bob(), ann()];
  const made = new Message({ threadId, subject, date: new Date(date), from: [from], to: [to] });
  for (const [id, value] of Object.entries(tracking ?? {})) made.directlyAttachMetadata(id, value);
  return made;
}
const opened = (open_count: number) => ({ 'open-tracking': { open_count } });
const clicked = (...counts: number[]) => ({
  'link-tracking': { tracked: true, links: counts.map(click_count => ({ url: '', click_count })) },
});

it('counts each message on its calendar day, also when the clocks change', () => {
  // The days are 30 March, 31 March and 1 April. The third message comes 46 hours and 59 minutes
  // after the start, so dividing the elapsed time by 24 hours would put it on the second day
  // instead of the third.
  const counts = new MessageCounts({ startDate: start(), days: 3 });
  // The 31st has 23 hours here.
  const dates = [
    '2024-03-30T23:59:00+01:00',
    '2024-03-31T23:30:00+02:00',
    '2024-04-01T00:00:10+02:00',
  ];
  for (const date of dates) counts.add(message(date, date, null));
  // This is day 3 counted from 0, just past the end, and it must show up neither in the days nor
  // in the hours.
  counts.add(message('2024-04-02T12:00:00+02:00', 'later', null));
  const { receivedByDay, receivedTimeOfDay } = counts.metrics();
  expect(receivedByDay).toEqual([1, 1, 1]);
  expect([receivedTimeOfDay[0], receivedTimeOfDay[23]]).toEqual([1, 2]);
});

it('works out rates, and compares subjects that were used again', () => {
  const counts = new MessageCounts({ startDate: start(), days: 1 });
  const at = (minute: number) => `2024-03-30T10:${minute}:00+01:00`;
  const messages = [
    message(at(10), 'one', opened(2)),
    message(at(11), 'two', { ...opened(0), ...clicked(0, 3) }),
    message(at(12), 'three', {}),
    message(at(13), 'theirs', null, 'Hello'),
    message(at(14), 'theirs', clicked(0), 'Re: Hello'),
    message(at(15), 'two', null, 'Re: Offer'),
    message(at(16), 'once', opened(1), 'Once'),
  ];
  for (const each of messages) counts.add(each);
  // Three of the five sent messages carry open tracking and two of those were opened, hence 60 and
  // 67. Ann began four conversations and only "two" got an answer, hence 25. "three" is missing
  // from the row for "Offer" because it was not tracked, and "Once" has no row because it was used
  // once.
  expect(counts.metrics()).toMatchObject({
    receivedByDay: [2],
    sentByDay: [5],
    percentUsingTracking: 60,
    percentOpened: 67,
    percentLinkClicked: 50,
    percentReplied: 25,
    metricsBySubjectLine: [{ subject: 'Offer', count: 2, opens: 1, clicks: 1, replies: 1 }],
  });
});

it.each([
  [7, 100, 7],
  [1, 3, 34],
  [1, 1000, 1],
  [0, 0, 0],
])('%i of %i are %i%%', (part, whole, result) => expect(percentage(part, whole)).toBe(result));

// A recorded zero stays "0", while tracking that was not recorded, or that has no list of links,
// becomes "off". Received messages leave both cells empty.
it.each([
  [{}, '"off","off"'],
  [opened(3), '"3","off"'],
  [{ ...opened(0), ...clicked(1, 2) }, '"0","3"'],
  [{ 'link-tracking': { tracked: true } }, '"off","off"'],
  [null, '"",""'],
])('ends a line of the report with what %j says', (tracking, end) => {
  const line = reportLine(message('2024-03-05T14:03:09+01:00', 't', tracking, '=1+1, "soon"'));
  const people = ['"Ann <ann@example.org>"', '"Bob ""B"" Lee <bob@example.org>"'];
  if (!tracking) people.reverse();
  const date = 'Tue Mar 05 2024 14:03:09 GMT+0100 (Central European Standard Time)';
  expect(line).toBe(
    `"${tracking !== null}",${people.join()},"","","${date}","'=1+1, ""soon""",${end}\n`,
  );
});
