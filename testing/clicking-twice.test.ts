/*
 * Runs the real program against a private mail server and presses its controls twice through the
 * display, to check that a double click does no more than a single one. One client, window and
 * mailbox serve the whole run: the first hook delivers the letters and starts the program, and the
 * tests then use them up in order. Many tests check just their own letter. The last one looks at
 * the server's trash and sent mail, where a second click that hit something else would show, so it
 * depends on those before it.
 */
import type { Locator, Page } from 'playwright-core';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { connectInput, type DesktopInput } from './desktop-input';
import { letter } from './engine-bed';
import { logIn } from './mail-server/log-in';
import { trialAccounts } from './trial/accounts';

vi.setConfig({ testTimeout: 90_000, hookTimeout: 120_000 });

/**
 * For polls of the server, which need longer than the short default of expect.poll.
 */
const patiently = { timeout: 30_000 };

let running: ClientWithMail;
let page: Page;
let input: DesktopInput;

beforeAll(async () => {
  // Tomorrow in UTC without dashes, as in 20260309, so that the invitations are always for a time
  // still to come.
  const day = new Date(Date.now() + 86_400_000).toISOString().slice(0, 10).replaceAll('-', '');
  const invitation = (title: string) =>
    letter(title, {
      headers: ['From: Ann <ann@example.org>', 'Content-Type: text/calendar; name=invite.ics'],
      text: [
        ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'METHOD:REQUEST', 'BEGIN:VEVENT', `UID:${title}`],
        ...['DTSTAMP:20260101T000000Z', `DTSTART:${day}T110000Z`, `DTEND:${day}T123000Z`],
        ...[`SUMMARY:${title}`, 'ORGANIZER:mailto:ann@example.org'],
        ...['ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:nora@example.org', 'END:VEVENT'],
        ...['END:VCALENDAR', ''],
      ].join('\r\n'),
    });
  running = await startClientWithMail({
    fill(server, email) {
      const headers = ['From: Ann <ann@example.org>'];
      for (const name of ['Ash', 'Cherry', 'Elm', 'Fir', 'Hazel', 'Larch', 'Maple']) {
        server.deliver(email, letter(name, { headers, text: `About ${name}\n`.repeat(40) }));
      }
      for (const title of ['Supper', 'Choir']) server.deliver(email, invitation(title));
    },
  });
  ({ page } = running);
  page.setDefaultTimeout(30_000);
  input = await connectInput(running.options.env.DISPLAY!);
  await page.evaluate(() => {
    AppEnv.commands.dispatch('navigation:split-mode-off');
    // Puts the window in the corner of the screen, large enough for the fixed point 500, 400 used
    // further down to lie within it.
    AppEnv.setWindowDimensions({ x: 0, y: 0, width: 1024, height: 700 });
  });
  await row('Supper').waitFor();
  await page.waitForFunction(() => AppEnv.packages.isPackageActive('unread-notifications'));
});
afterAll(async () => {
  // Both are still undefined if the first hook failed early, whatever their types say.
  input?.close();
  await running?.stop();
});

/**
 * Matches part of a row's text regardless of case, so a new letter needs a subject that occurs in
 * no other row.
 */
const row = (subject: string) => page.locator('.thread-list .list-item', { hasText: subject });

/**
 * Asks the server over a fresh connection, not the client, so a move counts once it has arrived
 * there. Subjects come in mailbox order, which is the order of the moves.
 */
async function inTrash(): Promise<string[]> {
  const connection = await logIn(running.server, trialAccounts[0]);
  try {
    await connection.mailboxOpen('Trash');
    const messages = await connection.fetchAll('1:*', { envelope: true });
    return messages.map(({ envelope }) => envelope!.subject!);
  } finally {
    await connection.logout();
  }
}

async function onScreen(target: Locator): Promise<[x: number, y: number]> {
  await target.hover({ force: true });
  const { x, y, width, height } = (await target.boundingBox())!;
  // The box is relative to the page, the input needs points on the screen. A window at 0, 0 and a
  // box at x 100, 40 wide, give 120. The target's own page is asked because a dialog is a window
  // with another position.
  const [left, top] = await target.page().evaluate(() => [screenX, screenY] as const);
  return [Math.round(left + x + width / 2), Math.round(top + y + height / 2)];
}

/** @param ms from one press to the next */
async function clickTwice(target: Locator, ms: number) {
  const [x, y] = await onScreen(target);
  // Sooner after the last two it would be somebody who goes on pressing, and means it.
  await setTimeout(800);
  await input.clickTwice(x, y, ms);
}

it.each([
  ['Supper', 150],
  ['Choir', 500],
])('answers no invitation to %s with two clicks, %i ms apart', async (title, ms) => {
  // The first click brings up the answers, among them Decline, while the second is still to come.
  // Had that one sent an answer, the count of received mail at the end would be too high.
  await clickTwice(row(title).getByRole('button', { name: 'RSVP' }), ms);
  await row(title).getByRole('button', { name: 'Decline' }).waitFor();
});

it('shows with two clicks what one click opens', async () => {
  await row('Ash').click();
  const button = page.getByRole('toolbar').getByRole('button', { name: 'Move to Folder' });
  const field = page.getByPlaceholder('Move to Folder');
  await clickTwice(button, 300);
  // Gives a second click time to close the field again; checked at once, it could still be visible
  // by chance.
  await setTimeout(1000);
  expect(await field.isVisible()).toBe(true);
  const [x, y] = await onScreen(button);
  await input.click(x, y);
  await field.waitFor({ state: 'detached' });
});

it('begins an answer with two clicks, and sends it once with two', async () => {
  await row('Ash').click();
  await page.locator('.message-subject', { hasText: 'Ash' }).first().waitFor();
  await clickTwice(page.getByRole('button', { name: 'Write a reply…' }), 300);
  await page.locator('.composer-inner-wrap [contenteditable]').first().waitFor();
  await setTimeout(500);
  // The field for the people lies where the button was.
  await page.keyboard.type('Yes');
  await clickTwice(page.getByRole('button', { name: 'Send', exact: true }), 300);
  await expect.poll(() => running.server.received, patiently).toHaveLength(1);
  expect(running.server.received[0]!.message.toString()).toContain('Yes');
});

it('opens a mail with a click that slips', async () => {
  const [x, y] = await onScreen(row('Larch').locator('.subject'));
  // Pressed and released 8 pixels apart, which still has to count as a click.
  await input.drag([x, y], [x + 8, y]);
  await page.locator('.message-subject', { hasText: 'Larch' }).first().waitFor();
});

it('marks a mail once with two clicks', async () => {
  await row('Maple').click();
  await page.locator('.message-subject', { hasText: 'Maple' }).first().waitFor();
  const button = (name: string) =>
    page.getByRole('toolbar').getByRole('button', { name, exact: true });
  await clickTwice(button('Star'), 300);
  await setTimeout(1000);
  // The button changes its name with the state, so a second click that got through would have
  // brought back Star.
  expect(await button('Unstar').isVisible()).toBe(true);
  await clickTwice(button('Mark as Unread'), 300);
  await setTimeout(1000);
  expect(await row('Maple').getAttribute('class')).toContain('unread');
});

it.each([
  ['Cherry', 150],
  ['Elm', 500],
])('moves the open %s to the trash with two clicks, %i ms apart', async (subject, ms) => {
  await row(subject).click();
  await page.locator('.message-subject', { hasText: subject }).first().waitFor();
  // Should the second click meet the same button with another mail open, that mail's subject would
  // turn up in the final list of the trash.
  await clickTwice(page.getByRole('toolbar').getByRole('button', { name: 'Move to Trash' }), ms);
  await row(subject).waitFor({ state: 'detached' });
});

it.each([
  ['Fir', 150],
  ['Hazel', 500],
])('moves %s to the trash from the list with two clicks, %i ms apart', async (subject, ms) => {
  await row(subject).hover();
  await clickTwice(row(subject).getByTitle('Trash'), ms);
  await row(subject).waitFor({ state: 'detached' });
});

it('presses nothing below a file dialog with the second click on its button', async () => {
  // With void nothing is returned from the page, so the call does not wait for the dialog's
  // answer.
  const ask = () =>
    page.evaluate(() => void AppEnv.showSaveDialog({ defaultPath: 'Ash.eml' }, () => undefined));
  // The array stays in the page, where the listener goes on filling it; the handle lets later
  // calls read its length.
  const presses = await page.evaluateHandle(() => {
    const pressed: EventTarget[] = [];
    // Of the clicks in a letter the page hears no more than this.
    window.addEventListener('mousedown', ({ target }) => void pressed.push(target!), true);
    return pressed;
  });
  const pressed = () => presses.evaluate(({ length }) => length);
  await ask();
  const chooser = await running.client.dialog('Save');
  await clickTwice(chooser.getByRole('button', { name: 'Cancel' }), 300);
  await setTimeout(1000);
  expect(await pressed()).toBe(0);

  // Where a key has closed it, the next click is one of its own.
  await ask();
  const next = await running.client.dialog('Save');
  // Listens before the key is pressed, or the closing could be missed.
  const closed = next.waitForEvent('close');
  await next.waitForFunction(() => document.hasFocus());
  await input.movePointer(500, 400);
  await input.pressKeys('Escape');
  await closed;
  // Shorter than the 300 ms between the two clicks above, so time alone cannot tell this press
  // from a second click.
  await setTimeout(200);
  await input.press();
  await input.release();
  await expect.poll(pressed).toBe(1);
});

it('has done nothing else by then', async () => {
  // The order is that of the tests above, and a subject too many fails as well as one missing.
  await expect.poll(inTrash, patiently).toEqual(['Cherry', 'Elm', 'Fir', 'Hazel']);
  expect(running.server.received).toHaveLength(1);
});
