import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { press } from './client';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import type { DavServer } from './dav-server';
import { trialAccounts } from './trial/accounts';

vi.setConfig({ testTimeout: 90_000, hookTimeout: 120_000 });

let running: ClientWithMail;
let dav: DavServer;
let page: Page;

const DAY = 86_400;
/** Seconds since 1970, of a full hour. Guests hear nothing of what is over, and today that depends on the time. */
const tomorrow = (hour: number) => new Date().setHours(hour, 0, 0, 0) / 1000 + DAY;
const stamp = (seconds: number) =>
  new Date(seconds * 1000).toISOString().replace(/[-:]|\.\d+/g, '');
const GUESTS = ['ORGANIZER:mailto:nora@example.org', 'ATTENDEE:mailto:ben@example.net'];

/** What another program has written there, and what nobody here knows. */
const OF_OTHERS = ['X-ROOM-KEY:green', 'TRIGGER:-PT7M'];
const event = (title: string, start: number, ...more: string[]) =>
  [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Example//EN', 'BEGIN:VEVENT'],
    ...[`UID:${title}`, 'DTSTAMP:20260101T000000Z', `SUMMARY:${title}`, ...more],
    ...[`DTSTART:${stamp(start)}`, `DTEND:${stamp(start + 3600)}`, 'X-ROOM-KEY:green'],
    ...['BEGIN:VALARM', 'ACTION:AUDIO', 'TRIGGER:-PT7M', 'END:VALARM', 'END:VEVENT'],
    ...['END:VCALENDAR', ''],
  ].join('\r\n');

beforeAll(async () => {
  running = await startClientWithMail({
    fill() {},
    async fillCalendars(server) {
      dav = server;
      await server.give('nora@example.org', 'home', {
        ...{ kind: 'calendar', name: 'Home' },
        objects: {
          'lunch.ics': event('Lunch', tomorrow(12), ...GUESTS),
          'choir.ics': event('Choir', tomorrow(14) - 7 * DAY, 'RRULE:FREQ=DAILY'),
        },
      });
      // The person's other account was invited, too.
      await server.give(trialAccounts[1].email, 'invited', {
        ...{ kind: 'calendar', name: 'Invited' },
        objects: { 'lunch.ics': event('Lunch', tomorrow(12), ...GUESTS) },
      });
    },
  });
  await running.page.evaluate(() =>
    window.quenbyHost!.send('command', 'application:show-calendar'),
  );
  page = await running.client.window('calendar');
  // A day has one column, and no second date of a series.
  const dayButton = page.getByRole('button', { name: 'Day', exact: true });
  await dayButton.press('Enter');
  await page.keyboard.press('Control+ArrowRight');
  await box('Lunch').waitFor();
  // Each view has buttons of its own, but the keys go on from there.
  expect(await dayButton.evaluate(button => button === document.activeElement)).toBe(true);
});
afterAll(() => running?.stop());

/** Of today: the day before and the day after are drawn beside it. */
const box = (title: string) =>
  page.locator('[data-calendar-container=day-column]').nth(1).getByRole('button', { name: title });

const onServer = async (file: string) =>
  (await dav.request('GET', `nora@example.org/home/${file}`)).text;

/** The lines that the server's file has by now; those of others are always there. */
const expectLines = (file: string, ...lines: string[]) =>
  expect
    .poll(async () => (await onServer(file)).split('\r\n'), { timeout: 30_000 })
    .toEqual(expect.arrayContaining([...lines, ...OF_OTHERS]));

const answer = async (question: string, button: string) => {
  await page.getByText(question).waitFor();
  await press(page, button);
};

it('moves and resizes an event with the keys, and takes that back', async () => {
  await box('Lunch').click();
  for (const key of ['ArrowDown', 'ArrowDown', 'Shift+ArrowDown']) {
    await page.keyboard.press(key);
    await answer('Tell the guests of this change?', 'Don’t Send');
  }
  const [start, end] = [tomorrow(12) + 1800, tomorrow(13) + 2700];
  await expectLines('lunch.ics', `DTSTART:${stamp(start)}`, `DTEND:${stamp(end)}`);
  await page.keyboard.press('Control+z');
  await expectLines('lunch.ics', `DTSTART:${stamp(start)}`, `DTEND:${stamp(end - 900)}`);
});

it('moves an event with the mouse, but not with a click that slips', async () => {
  const { x, y, height } = (await box('Lunch').boundingBox())!;
  for (const way of [9, height]) {
    await page.mouse.move(x + 40, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + 40, y + height / 2 + way, { steps: 5 });
    await page.mouse.up();
  }
  await answer('Tell the guests of this change?', 'Don’t Send');
  await expectLines('lunch.ics', `DTSTART:${stamp(tomorrow(13) + 1800)}`);
});

it('lets an event repeat', async () => {
  await box('Lunch').dblclick();
  await page.getByTitle('Edit Item').click();
  await page.getByRole('combobox', { name: 'repeat' }).selectOption('weekly');
  await page.getByRole('button', { name: 'Save' }).click();
  await answer('Tell the guests of this change?', 'Don’t Send');
  await expectLines('lunch.ics', 'RRULE:FREQ=WEEKLY');
});

it('changes one date of a series, or all', async () => {
  await box('Choir').click();
  await page.keyboard.press('ArrowDown');
  await answer('Move recurring event "Choir"?', 'This occurrence only');
  const scheduled = `RECURRENCE-ID:${stamp(tomorrow(14))}`;
  await expectLines('choir.ics', scheduled, `DTSTART:${stamp(tomorrow(14) + 900)}`);

  await page.keyboard.press('Control+ArrowRight');
  await box('Choir').click();
  await page.keyboard.press('ArrowUp');
  await answer('Move recurring event "Choir"?', 'All occurrences');
  const moved = `RECURRENCE-ID:${stamp(tomorrow(14) - 900)}`;
  await expectLines('choir.ics', moved, `DTSTART:${stamp(tomorrow(14) - 7 * DAY - 900)}`);
});

it('deletes one date of a series, and a whole event', async () => {
  await page.keyboard.press('Delete');
  await answer('Delete or decline these events?', 'Delete');
  await answer('Delete recurring event "Choir"?', 'This occurrence only');
  await expectLines('choir.ics', `EXDATE:${stamp(tomorrow(14) + DAY - 900)}`);

  await page.keyboard.press('Control+ArrowLeft');
  await box('Lunch').click();
  await page.keyboard.press('Delete');
  await answer('Delete or decline these events?', 'Delete');
  await answer('Delete recurring event "Lunch"?', 'All occurrences');
  const lunch = 'SUMMARY:Lunch';
  const told = () =>
    running.server.received.map(({ message }) => /^Subject: (.*)/m.exec(`${message}`)?.[1]);
  const patiently = { timeout: 20_000 };
  await expect.poll(told, patiently).toEqual(['Cancelled: Lunch']);
  expect(await onServer('')).not.toContain(lunch);
  const { email } = trialAccounts[1];
  const invited = async () =>
    (await dav.request('GET', `${email}/invited/`, undefined, email)).text;
  await expect.poll(invited, patiently).not.toContain(lunch);
  expect(await box('Lunch').count()).toBe(0);
  await page.keyboard.press('Control+z');
  await expect.poll(told, patiently).toEqual(['Cancelled: Lunch', 'Invitation: Lunch']);
  expect(await onServer('')).toContain(lunch);
  await expect.poll(invited, patiently).toContain(lunch);
  await page.keyboard.press('Control+Shift+z');
  await expect.poll(told, patiently).toHaveLength(3);
  expect(await onServer('')).not.toContain(lunch);
});

it('makes an event from a phrase, and finds it again', async () => {
  // Events go to a calendar that is shown.
  await page.getByRole('checkbox', { name: 'Invited' }).click();
  await page.getByTitle('Create new event').hover();
  // Nobody waits for the field: the first letters count too.
  void page.mouse.down();
  void page.mouse.up();
  await page.keyboard.type('Tea with Ann');
  // To see whether that day is free.
  await page.locator('[data-calendar-container=day-column]').nth(1).click();
  await page.locator('.quick-event-popover').waitFor({ state: 'hidden' });
  await page.getByTitle('Create new event').click();
  await page.locator('.quick-event-popover input:focus').press('End');
  await page.keyboard.type(' tomorrow at 4pm');
  await page.keyboard.press('Enter');
  await box('Tea with Ann').waitFor();
  // The same key must not press the button that has the focus again.
  expect(await page.locator('.quick-event-popover').count()).toBe(0);
  const popover = page.locator('.fixed-popover');
  await popover.getByText('Tea with Ann').waitFor();
  expect(await onServer('')).toContain('SUMMARY:Tea with Ann');

  await page.keyboard.press('Escape');
  await page.getByRole('combobox', { name: 'Search events' }).fill('ann');
  await page.getByRole('option', { name: 'Tea with Ann' }).waitFor();
  await page.keyboard.press('Enter');
  await popover.getByText('Tea with Ann').waitFor();
});

it('tells what the server has refused, also once the calendar is closed', async () => {
  const refusal = (window: Page) => window.getByText('The event could not be saved');
  await page.keyboard.press('Escape');
  await dav.request('DELETE', 'nora@example.org/home/');
  await box('Tea with Ann').click();
  await page.keyboard.press('ArrowDown');
  await refusal(page).waitFor();
  await page.keyboard.press('Enter');

  await dav.pause();
  const former = await box('Tea with Ann').boundingBox();
  await page.keyboard.press('ArrowDown');
  await expect.poll(() => box('Tea with Ann').boundingBox()).not.toEqual(former);
  await page.evaluate(() => window.quenbyHost!.send('window:close'));
  await dav.resume();
  // An engine that has found no server twice tries again after half a minute.
  await refusal(running.page).waitFor({ timeout: 60_000 });
});
