import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { press } from './client';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import type { DavServer } from './dav-server';
import { letter } from './engine-bed';
import { watchFocus } from './lost-focus';

vi.setConfig({ testTimeout: 90_000, hookTimeout: 120_000 });

let running: ClientWithMail;
let dav: DavServer;
let page: Page;

const event = (title: string, ...lines: string[]) =>
  [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Example//EN', 'BEGIN:VEVENT', `UID:${title}`],
    ...['DTSTAMP:20260101T000000Z', `SUMMARY:${title}`, 'X-ROOM-KEY:green', ...lines],
    ...['END:VEVENT', 'END:VCALENDAR', ''],
  ].join('\r\n');

/** In the form of whole days. */
const day = (distance: number) => {
  const date = new Date();
  date.setDate(date.getDate() + distance);
  const digits = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return digits.map(number => String(number).padStart(2, '0')).join('');
};

beforeAll(async () => {
  running = await startClientWithMail({
    fill: (server, email) => void server.deliver(email, letter('Plans')),
    async fillCalendars(server) {
      dav = server;
      const choir = ['DTSTART:20240101T190000', 'DURATION:PT1H', 'RRULE:FREQ=DAILY;INTERVAL=1'];
      await server.give('nora@example.org', 'home', {
        ...{ kind: 'calendar', name: 'Home' },
        objects: {
          'choir.ics': event('Choir', ...choir),
          'fair.ics': event('Fair', `DTSTART;VALUE=DATE:${day(1)}`, `DTEND;VALUE=DATE:${day(3)}`),
        },
      });
    },
  });
  ({ page } = running);
  page.setDefaultTimeout(30_000);
  await page.getByText('Plans').click();
  await page.getByRole('button', { name: 'Calendar', exact: true }).click();
});
afterAll(() => running?.stop());

const linesOnServer = async (file: string) => {
  const { text } = await dav.request('GET', `nora@example.org/home/${file}`);
  return text.replace(/\r\n /g, '').split('\r\n');
};
const expectOnServer = (file: string, ...lines: string[]) =>
  expect
    .poll(() => linesOnServer(file), { timeout: 30_000 })
    .toEqual(expect.arrayContaining(lines));

const popover = () => page.locator('.fixed-popover');

async function edit(title: string) {
  await page.locator('.agenda-event', { hasText: title }).first().dblclick();
  await popover().getByTitle('Edit Item').click();
}

it('edits an event beside a conversation, by its last day', async () => {
  await edit('Fair');
  const ends = popover().getByRole('group', { name: 'ends' }).locator('.date-picker');
  await ends.focus();
  await page.keyboard.press('ArrowRight');
  await press(page, 'Save');
  await expectOnServer('fair.ics', `DTEND;VALUE=DATE:${day(4)}`, 'X-ROOM-KEY:green');
  await popover().waitFor({ state: 'hidden' });
});

it('does not delete the conversation when an event is meant', async () => {
  const row = page.locator('.agenda-event', { hasText: 'Fair' }).first();
  await row.click();
  await page.keyboard.press('Delete');
  await row.dblclick();
  await popover().getByRole('heading', { name: 'Fair' }).waitFor();
  await page.keyboard.press('Delete');
  await page.keyboard.press('Escape');
  await popover().waitFor({ state: 'hidden' });
  // The agenda would have gone with it.
  expect(await row.isVisible()).toBe(true);
});

it('refuses an end before the start', async () => {
  await edit('Fair');
  const ends = popover().getByRole('group', { name: 'ends' }).locator('.date-picker');
  await ends.focus();
  for (let days = 0; days < 4; days += 1) await page.keyboard.press('ArrowLeft');
  await press(page, 'Save');
  await popover().getByText('The event would end before it starts.').waitFor();
  await press(page, 'Cancel');
});

it('does not take what was typed along when a key is meant for the month', async () => {
  await edit('Fair');
  const title = popover().getByLabel('Event title');
  await title.fill('Book fair');
  await popover().locator('.date-picker').first().focus();
  const month = popover().locator('.mini-month-view');
  await month.waitFor();
  await page.keyboard.press('Escape');
  await month.waitFor({ state: 'hidden' });
  // Then the form is meant, and the next key its question.
  const question = page.getByText('Discard your changes?');
  await page.keyboard.press('Escape');
  await question.waitFor();
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'hidden' });
  expect(await title.inputValue()).toBe('Book fair');
  await press(page, 'Cancel');
  await popover().waitFor({ state: 'hidden' });
});

it('keeps what was typed into an event that a telephone has deleted', async () => {
  await edit('Fair');
  const title = popover().getByLabel('Event title');
  await title.fill('Book fair');
  await dav.request('DELETE', 'nora@example.org/home/fair.ics');
  await page.evaluate(() => window.quenbyHost!.send('command', 'application:sync-calendars'));
  await page.locator('.agenda-event', { hasText: 'Fair' }).first().waitFor({ state: 'hidden' });
  await press(page, 'Save');
  await page.getByText('It has been deleted in the meantime.').waitFor();
  await press(page, 'Okay');
  expect(await title.inputValue()).toBe('Book fair');
  await press(page, 'Cancel');
});

it('lets screen readers follow the focus through times, guests and notes', async () => {
  await edit('Choir');
  const start = popover().getByRole('combobox', { name: 'Time' }).first();
  await start.focus();
  const whatIsLost = await watchFocus(page);
  await page.keyboard.press('ArrowDown');
  await popover().getByRole('listbox', { name: 'Time' }).waitFor();
  await page.keyboard.press('Tab');
  for (const name of ['Add Invitees', 'Add Notes or URL']) {
    await popover().getByRole('button', { name }).focus();
    await page.keyboard.press('Enter');
    await page.locator('.event-editor-section :is(input, textarea):focus').waitFor();
  }
  expect(await whatIsLost()).toEqual([]);
  await press(page, 'Cancel');
});

it('changes what one date of a series says', async () => {
  await edit('Choir');
  await popover().getByLabel('Event title').fill('Concert');
  await press(page, 'Save');
  await page.getByText('Edit recurring event "Choir"?').waitFor();
  await press(page, 'This occurrence only');
  await page.locator('.agenda-event', { hasText: 'Concert' }).waitFor();
  await expectOnServer('choir.ics', 'SUMMARY:Choir', 'SUMMARY:Concert');
  expect(await linesOnServer('choir.ics')).toContain('RRULE:FREQ=DAILY;INTERVAL=1');
});

it('ends a series with the date in hand, and not before somebody has agreed', async () => {
  await edit('Concert');
  await popover().getByRole('combobox', { name: 'repeat' }).selectOption('none');
  await press(page, 'Save');
  await page.getByText('End “Concert” with this date?').waitFor();
  await press(page, 'Continue');
  const rule = async () => (await linesOnServer('choir.ics')).find(line => /^RRULE/.test(line));
  await expect.poll(rule, { timeout: 30_000 }).toContain(`;UNTIL=${day(0)}T190000`);
  await expectOnServer('choir.ics', 'DTSTART:20240101T190000', 'SUMMARY:Concert');
});

it('deletes a date by its button, and not the conversation beside it', async () => {
  const concert = page.locator('.agenda-event', { hasText: 'Concert' });
  await concert.dblclick();
  await popover().getByTitle('Delete').click();
  await page.getByText('Delete or decline these events?').waitFor();
  await page.keyboard.press('Enter');
  await press(page, 'This occurrence only');
  await popover().waitFor({ state: 'hidden' });
  await expect.poll(() => linesOnServer('choir.ics')).not.toContain('SUMMARY:Concert');
  await concert.waitFor({ state: 'hidden' });
  expect(await page.getByText('Plans').first().isVisible()).toBe(true);
});

it('makes an event, and invites who was still being typed', async () => {
  await page.evaluate(() => window.quenbyHost!.send('command', 'application:show-calendar'));
  const calendar = await running.client.window('calendar');
  await calendar.locator('[data-calendar-container=day-column]').nth(10).dblclick();
  await calendar.getByLabel('Event title').fill('Tea');
  // To see whether that day is free.
  await calendar.locator('[data-calendar-container=day-column]').nth(7).click();
  await press(calendar, 'Add Invitees');
  await calendar.locator('.event-editor input:focus').pressSequentially('Uncle Bob');
  await press(calendar, 'Save');
  await calendar.getByText('Please provide a valid email address.').waitFor();
  await calendar.getByRole('option', { name: 'Uncle Bob' }).click();
  await calendar.keyboard.press('Delete');
  await calendar
    .locator('.event-editor .tokenizing-field input')
    .pressSequentially('ann@example.com');
  await press(calendar, 'Save');
  const allLines = () => linesOnServer('');
  await expect.poll(allLines, { timeout: 30_000 }).toContain('SUMMARY:Tea');
  expect((await allLines()).join()).toContain('mailto:ann@example.com');
  const invitees = calendar.locator('.event-popover-invitees');
  await expect.poll(async () => (await invitees.boundingBox())?.height).toBeGreaterThan(10);
});
