/*
 * Runs a client against a test mail server and checks how mail is written, kept as a draft, sent,
 * taken back and recovered after a stop or a kill. The tests share one client, one server and one
 * mailbox, so their order matters: what one sends stays in the server's list, and a test near the
 * end compares that whole list. Keys go in through Playwright, or through xdotool where the real
 * focus counts. Results are read from the windows, from the mail that the server has received and
 * from its Drafts folder. A restart replaces the main page, so pages taken before it are of no
 * more use.
 */
import { execFile } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DOUBLE_CLICK_MS } from '../app/src/platform/double-clicks';
import { attachToClient, killChromium, spawnClient, type ClientWindows } from './client';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import type { MailServer } from './mail-server';
import { logIn } from './mail-server/log-in';
import { trialAccounts } from './trial/accounts';

// A single wait below may take 90 seconds, and a test has several, so the limit for a whole test
// has to be well above that.
vi.setConfig({ testTimeout: 150_000, hookTimeout: 120_000 });

const [{ email, password }] = trialAccounts;
const patiently = { timeout: 30_000 };
/** A draft takes long to get there, and each look is a sign-in that takes time from everything else. */
const withinUpload = { timeout: 60_000, interval: 300 };

let running: ClientWithMail;
let server: MailServer;
let main: Page;

/**
 * Pages of the client that ended are dead, so the shared variable has to get the new one before
 * anything else is done. The folder's name shows that the window can be used.
 */
async function restart(): Promise<void> {
  main = await running.restart();
  await main.getByText('Inbox').first().waitFor();
}

beforeAll(async () => {
  const from = ['From: Ben Hill <ben@example.org>', `To: Nora Lind <${email}>`];
  const subjects = [
    'Lunch',
    'Picnic',
    'Minutes',
    'Harvest',
    'Photos',
    'Choir',
    'Concert',
    'Market',
    'Bazaar',
  ];
  running = await startClientWithMail({
    fill(filled) {
      for (const subject of subjects) {
        filled.deliver(email, letter(subject, { headers: from, text: `About ${subject}` }));
      }
      // The link and the table end up in an answer through copy and paste, in the test about the
      // colours of a dark window.
      const headers = [...from, 'Content-Type: text/html'];
      const text =
        'As <a href="https://example.org">always</a>:<table><tr><td>Tea</td></tr></table>';
      filled.deliver(email, letter('Prices', { headers, text }));
      // The third person makes an answer to the sender differ from one to everybody: tests that
      // answer this expect Ben as the only recipient.
      filled.deliver(
        email,
        letter('Fair', { headers: [...from, 'Cc: Ann Lee <ann@example.org>'] }),
      );
    },
  });
  ({ server, page: main } = running);
  await main.getByText('Inbox').first().waitFor();
});
// If the start failed there is nothing to stop, and the error of the start should be the one that
// is seen.
afterAll(() => running?.stop());

/**
 * Goes back to the list first if a message fills the window. The look for the button does not
 * wait, so from the list it goes straight on. The exact match keeps "Lunch" from finding "Re:
 * Lunch".
 */
async function choose(subject: string): Promise<void> {
  const back = main.getByTitle('Return to Inbox');
  if (await back.isVisible()) await back.click();
  await main.getByText(subject, { exact: true }).first().click();
}

/**
 * Returns once the line that offers a reply is there, so that a shortcut pressed next finds the
 * message open.
 */
async function open(subject: string): Promise<void> {
  await choose(subject);
  await main.getByText('Write a reply…').waitFor(patiently);
}

/** Opens a message and begins to answer it. */
async function answer(subject: string): Promise<Page> {
  await open(subject);
  await main.getByText('Write a reply…').click();
  await main.locator('[data-slate-editor]:focus').waitFor(patiently);
  return main;
}

/** Presses keys as a person does: they go to whatever window has the focus. */
const press = (...keys: string[]) =>
  promisify(execFile)('xdotool', keys, {
    env: { ...process.env, DISPLAY: running.options.env.DISPLAY },
  });

/**
 * Matches any composer window. With two of them open, a caller has to tell them apart by address,
 * as the test with two new windows does.
 */
const composerWindow = (windows: ClientWindows = running.client) =>
  windows.page(url => (url.searchParams.get('window') ?? '').startsWith('composer-'));

/** The tool that drives the pages has them all believe that they have the focus. */
async function tellOfFocus(page: Page) {
  // The session goes back to the caller, who needs it to switch the emulation on again for the
  // tests that follow.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setFocusEmulationEnabled', { enabled: false });
  return devtools;
}

async function discard(composer: Page): Promise<void> {
  // Sooner after another window's draft was deleted at that place, it would be the second half of a double click.
  await pause(DOUBLE_CLICK_MS);
  // Listened for before the click: the window may close before the click returns, and an event
  // that is over is not reported.
  const closed = composer.waitForEvent('close');
  await composer.getByTitle('Delete Draft').click();
  await closed;
}

/** The texts in the server's drafts folder, as another mail program finds them. */
async function draftsOnServer(): Promise<string[]> {
  // Each look signs in anew and so sees the folder as it is now, not as an older connection
  // remembers it.
  const connection = await logIn(server);
  try {
    await connection.mailboxOpen('Drafts');
    const messages = await connection.fetchAll('1:*', { source: true });
    const parsed = await Promise.all(messages.map(({ source }) => simpleParser(source!)));
    // The answer to "Lunch" thus begins with "Re: Lunch: Gladly,", the form that the tests
    // compare.
    return parsed.map(({ subject, text }) => `${subject}: ${text}`);
  } finally {
    // Polls call this many times, and a look that fails must not leave its connection open.
    await connection.logout();
  }
}

/**
 * Keeps the order in which the mails arrived, as Promise.all returns its results in the order of
 * its input.
 */
const sentSubjects = async () =>
  (await Promise.all(server.received.map(({ message }) => simpleParser(message)))).map(
    ({ subject }) => subject,
  );

it('keeps an answer on the server while it is written, and sends it once', async () => {
  await open('Lunch');
  const page = main;
  await page.keyboard.press('r');
  // The composer is not there yet, and each of these letters is also a shortcut. Tab leads to "Send".
  await page.keyboard.type('Gladly,');
  await page.keyboard.press('Tab');
  await page.keyboard.type(' at noon.');
  // The list must hold exactly one draft, so an earlier state that was uploaded and not removed
  // would show up here as a second entry. The [^]* also runs across line breaks, which a dot would
  // not.
  await expect
    .poll(draftsOnServer, withinUpload)
    .toEqual([expect.stringMatching(/^Re: Lunch: Gladly, at noon\.[^]*wrote:\n> About Lunch/)]);

  const begin = Date.now();
  await page.keyboard.press('Control+Enter');
  // Looks every 20 ms, because a longer interval would add to the time measured below and could
  // let a mail pass that came too early.
  await vi.waitFor(() => expect(server.received).toHaveLength(1), {
    timeout: 30_000,
    interval: 20,
  });
  // The mail is held back for a while so that it can be undone. The clock started before the keys
  // were pressed, so the time of the key press counts too.
  expect(Date.now() - begin).toBeGreaterThan(4400);
  const [mail] = server.received;
  expect(mail).toMatchObject({ from: email, to: ['ben@example.org'] });
  const { headers, text, inReplyTo, messageId } = await simpleParser(mail!.message);
  expect(text).toMatch(/^Gladly, at noon\.[^]*Ben Hill <ben@example\.org> wrote:/);
  // Points to the message that was answered, whose id comes from the test's own letter; the answer
  // itself gets a new one.
  expect(inReplyTo).toMatch(/^<letter-\d+@example\.org>$/);
  expect(messageId).toMatch(/^<[\dA-F-]{36}@mail\./);
  expect([headers.get('subject'), headers.has('bcc')]).toEqual(['Re: Lunch', false]);
  // Once the mail is sent, its draft has to go from the server as well.
  await expect.poll(draftsOnServer, withinUpload).toEqual([]);
});

it('lets people take back what they have just sent', async () => {
  const page = await answer('Picnic');
  await page.keyboard.type('No, thank you!');
  // Stays down for both keys below, which makes them Control+Enter and, right behind it,
  // Control+Z.
  await page.keyboard.down('Control');
  // Too early for the notice, the next keys must not go to the text, which is still there.
  await Promise.all(['Enter', 'z'].map(key => page.keyboard.press(key)));
  await page.keyboard.up('Control');
  // One more key while the mail is on its way. If it reached the text, the exact match at the end
  // would fail, as it would if the Control+Z had undone some of the words.
  await page.keyboard.press('7');
  await page.getByText('Undo', { exact: true }).click();
  // It can be written again.
  const text = page.locator('[data-slate-editor]');
  await text.getByText('No, thank you!', { exact: true }).waitFor(patiently);
});

it('lets people write on after a choice beside the text', async () => {
  const page = await answer('Minutes');
  await page.keyboard.type('One');
  // Nothing clicks into the text again after this: the words typed next arrive only if the focus
  // goes back there by itself.
  await page.getByTitle('Signature').click();
  await page.getByText('No signature').click();
  await page.keyboard.type(' two');
  await page.getByTitle('Send Later…').click();
  // An Escape pressed before the field has the focus would go to something else than the popover.
  await page.locator('.send-later-popover input:focus').waitFor();
  await page.keyboard.press('Escape');
  await page.locator('.send-later-popover').waitFor({ state: 'detached' });
  await page.keyboard.type(' three');
  const text = page.locator('[data-slate-editor]');
  // Each of the three parts was typed after another detour, so one lost key or a caret in the
  // wrong place breaks this line.
  await text.getByText('One two three').waitFor();

  // Further down than the first blank of the template that takes its place.
  await page.keyboard.press('Enter');
  await page.keyboard.type('Four');
  await page.getByTitle('Quick Reply').click();
  await page.locator('.template-popover').getByText('Welcome to Templates').click();
  await page.getByRole('button', { name: 'Replace contents' }).click();
  // The blank shows that the template has replaced the text; a Tab before that would not lead to
  // it.
  await text.getByTitle('name').waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.type('Ben');
  // Tab has selected the blank and the typing has replaced it, so "Hi" and the comma around it are
  // left as they were.
  await text.getByText('Hi Ben,').waitFor();

  // From elsewhere, the first blank is the next as well.
  await page.locator('.to-field input').click();
  await page.getByTitle('Quick Reply').click();
  await page.locator('.template-popover').getByText('Welcome to Templates').click();
  await page.getByRole('button', { name: 'Replace contents' }).click();
  await text.getByTitle('name').waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.type('Cem');
  await text.getByText('Hi Cem,').waitFor();
  // Leaves no draft behind, as the next test begins another answer to the same message.
  await page.getByTitle('Delete Draft').click();
  await text.waitFor({ state: 'detached' });
});

it('undoes from the menu what somebody has typed', async () => {
  const page = await answer('Minutes');
  await page.keyboard.type('No!');
  // The list below the conversation has one too.
  await page.getByTitle('Application menu').last().click();
  const menu = page.locator('.quenby-context-menu');
  // The entry opens its submenu on hover, and "Undo" is in there.
  await menu.getByText('Edit', { exact: true }).hover();
  await menu.getByText('Undo', { exact: true }).click();
  const text = page.locator('[data-slate-editor]');
  // Polled, since the click returns before the text has to have changed.
  await expect.poll(() => text.innerText(), patiently).not.toContain('No!');
  await page.getByTitle('Delete Draft').click();
  await text.waitFor({ state: 'detached' });
});

it('goes on in the text after a Tab or an Escape too many, and after a search', async () => {
  // Earlier tests have sent mail too, so this and the tests below count from what is there when
  // they begin.
  const before = server.received.length;
  const { keyboard } = main;
  await open('Fair');
  await keyboard.press('r');
  await main.locator('[data-slate-editor]:focus').waitFor(patiently);
  await keyboard.type('Ann');
  await keyboard.press('Tab');
  await keyboard.type(' need not');
  await keyboard.press('Escape');
  await keyboard.type(' hear a');
  await keyboard.press('Escape');
  // Takes away the "a" typed just before. With the "all #1" that follows the search, the text
  // becomes "Ann need not hear all #1", which shows that neither a Tab, an Escape nor the search
  // has moved the caret.
  await keyboard.press('Backspace');
  await keyboard.press('Control+f');
  // The field has to be there and have the focus, or the Escape below would not close the search.
  await main.getByPlaceholder('Find in thread').and(main.locator(':focus')).waitFor();
  await keyboard.press('Escape');
  await keyboard.type('all #1');
  const text = 'Ann need not hear all #1';
  await main.locator('[data-slate-editor]').getByText(text).waitFor();

  // The buttons beside "Send" are pressed as ever, and so is that one by Enter.
  const isOn = (title: string) =>
    main.getByTitle(title, { exact: true }).and(main.locator(':focus')).isVisible();
  await main.getByTitle('Send Later…').waitFor(patiently);
  await keyboard.press('Tab');
  // Arrow keys move the focus from button to button. The loop has no limit of its own; if the
  // button is never reached, the time limit of the test ends it.
  while (!(await isOn('Send Later…'))) await keyboard.press('ArrowRight');
  await keyboard.press('Space');
  await main.locator('.send-later-popover input:focus').waitFor();
  await keyboard.press('Escape');
  // Closing the popover gives the focus back to its button, so the way to "Send" is to the left.
  while (!(await isOn('Send'))) await keyboard.press('ArrowLeft');
  await keyboard.press('Enter');
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), { timeout: 40_000 });
  // Ann was in Cc of the original and must not be among the recipients, as "r" answers the sender
  // alone.
  const { to, message } = server.received.at(-1)!;
  expect([to, (await simpleParser(message)).text]).toEqual([
    ['ben@example.org'],
    expect.stringContaining(text),
  ]);
});

it('goes on in an answer that comes back, and answers nobody else', async () => {
  const before = server.received.length;
  const { keyboard } = main;
  await open('Fair');
  await keyboard.press('r');
  await main.locator('[data-slate-editor]:focus').waitFor(patiently);
  await keyboard.type('Between us');
  // Code 550 is a lasting refusal in SMTP, so the client gives the answer back to its writer. It
  // holds for one attempt, and the second one below goes through.
  server.smtp.refuse({ at: 'recipient', code: 550, times: 1 });
  await keyboard.press('Control+Enter');
  await main.getByRole('button', { name: 'Okay' }).waitFor(patiently);
  // Closes the notice by its button, without a click. The focus then has to return to the text by
  // itself for the next words.
  await keyboard.press('Enter');
  // "a" answers everybody elsewhere in the conversation.
  await keyboard.type(' and nobody else');
  await main.locator('[data-slate-editor]').getByText('Between us and nobody else').waitFor();
  await keyboard.press('Control+Enter');
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), { timeout: 40_000 });
  // Had the "a" of "and" worked as a shortcut, Ann would be here as well.
  expect(server.received.at(-1)!.to).toEqual(['ben@example.org']);
});

it('sends once, after the next start, what was sent right before the end', async () => {
  const before = server.received.length;
  const page = await answer('Minutes');
  await page.keyboard.type('Thanks for writing them.');
  await page.keyboard.press('Control+Enter');
  // The end must come after the client has taken the mail on, but before it sends it; this notice
  // marks that time.
  await page.getByText('Sending soon').waitFor();
  await running.client.stop();
  // Shows that the mail was still waiting when the client ended, so that what arrives later comes
  // from the next start.
  expect(server.received).toHaveLength(before);
  await restart();
  // This stops at the first arrival. A second copy that came later would be found by the test that
  // compares all subjects.
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), { timeout: 60_000 });
});

/**
 * Writes for so long that the text is about to be saved. What it returns tells how many seconds of that a page lacks: a
 * busy window takes pauses.
 */
async function writeOn(page: Page): Promise<(later: Page) => Promise<number>> {
  // The time of each piece, under the number that stands in the text: the piece "s7" was typed at
  // written[7].
  const written: number[] = [];
  const begin = Date.now();
  while (Date.now() < begin + 13_000) {
    await page.keyboard.type(`s${written.length} `);
    written.push(Date.now());
    await pause(500);
  }
  const end = Date.now();
  return async later => {
    const text = await later.locator('[data-slate-editor]').innerText(patiently);
    // Finds the number that ends a line, as a signature or a quote may follow the text. If there
    // is none, -1 makes the first piece the first one lost.
    const kept = Number(/s(\d+)\s*$/m.exec(text)?.[1] ?? -1);
    // Counts from the first piece that is lacking. If "s20" is the last one kept and "s21" was
    // typed 3 seconds before the end, this gives 3. If nothing is lacking, there is no next piece
    // and the result is 0.
    return (end - (written[kept + 1] ?? end)) / 1000;
  };
}

it('loses a few seconds at most when it is killed', async () => {
  // The end of the writing is noted in here, before the kill, so the time that the restart takes
  // does not count as lost.
  const secondsLostIn = await writeOn(await answer('Harvest'));
  // SIGKILL cannot be caught, so the client has no chance to save anything on its way out.
  running.client.process.kill('SIGKILL');
  await running.client.ended;
  await restart();
  await main.getByText('Harvest', { exact: true }).first().click();
  await expect.poll(() => secondsLostIn(main), patiently).toBeLessThan(7);
});

it('brings the window of a message back when the processes of all windows are killed', async () => {
  await main.keyboard.press('Control+n');
  const page = await composerWindow();
  // Before that, the window may still take the caret to the first field.
  await page.locator('.to-field input:focus').waitFor(patiently);
  await page.getByPlaceholder('Subject').fill('Trees');
  await page.locator('[data-slate-editor]').click();
  const secondsLostIn = await writeOn(page);
  await killChromium(running.client);
  // The old connection went with the killed processes. The client itself runs on and has opened
  // the window anew, so it is reached through a new connection to the same configuration folder.
  const again = await composerWindow(await attachToClient(running.options.configDir));
  await expect.poll(() => secondsLostIn(again), patiently).toBeLessThan(7);
  const subject = () => again.getByPlaceholder('Subject').inputValue();
  await expect.poll(subject, patiently).toBe('Trees');
  // The page of the main window was lost in the kill too, and the tests below need one that works.
  await restart();
});

it('writes to whom a link names', async () => {
  const link = 'mailto:ann@example.org?subject=50%25%20off&body=one%0Atwo%20%26%20three';
  // A second start with the same settings: it hands the link to the client that is running and
  // ends, and the composer appears in the first one.
  const second = spawnClient({ ...running.options, args: [link] });
  await second.ended;
  const page = await composerWindow();
  // The link is split into its fields before they are decoded. So the %26 becomes an "&" within
  // the body instead of starting another field, and 50%25%20off becomes "50% off".
  await page.getByText('two & three').waitFor(patiently);
  expect(await page.locator('.token').allInnerTexts()).toEqual(['ann@example.org']);
  expect(await page.getByPlaceholder('Subject').inputValue()).toBe('50% off');
  expect(await page.title()).toBe('50% off');
  const closed = page.waitForEvent('close');
  await page.getByTitle('Delete Draft').click();
  await closed;
});

it('shows a line of a new message that is made a quote', async () => {
  await main.keyboard.press('Control+n');
  const page = await composerWindow();
  await page.locator('[data-slate-editor]').click();
  await page.keyboard.type('As she said:\nNever mind');
  await page.keyboard.press('Control+Shift+9');
  // The caret has to stay at the end of the line that became a quote, so that this gives "Never
  // mind!".
  await page.keyboard.type('!');
  // The rendered text leaves out what is hidden, so a quote that was folded away would fail here.
  expect(await page.locator('[data-slate-editor]').innerText()).toContain('Never mind!');
  const closed = page.waitForEvent('close');
  await page.getByTitle('Delete Draft').click();
  await closed;
});

it('takes files that are dropped and pasted, and sends them along', async () => {
  const before = server.received.length;
  // A real file, because the drop passes a path on to the window, not the content.
  const notes = join(running.options.configDir, 'notes.txt');
  await writeFile(notes, 'Bring the key');
  const page = await answer('Photos');
  await page.keyboard.type('Here they are: ');
  const devtools = await page.context().newCDPSession(page);
  const attached = page.locator('.attachments-area').getByText('notes.txt');
  // Dropped once on the text and once on the button. The same file is attached twice, which is why
  // the second round waits for a second entry.
  for (const [index, place] of ['[data-slate-editor]', '.btn-attach'].entries()) {
    const { x, y } = (await page.locator(place).boundingBox())!;
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      const data = { items: [], files: [notes], dragOperationsMask: 1 };
      await devtools.send('Input.dispatchDragEvent', { type, x: x + 5, y: y + 5, data });
      // The drop must not come before the window has reacted to what is dragged over it.
      if (type === 'dragOver') await page.getByText('Drop to Attach').waitFor();
    }
    await attached.nth(index).waitFor(patiently);
  }

  // The picture is made and pasted inside the page, so the clipboard of the system plays no part.
  await page.locator('[data-slate-editor]').evaluate(async editor => {
    const canvas = new OffscreenCanvas(100, 100);
    const context = canvas.getContext('2d')!;
    // Noise, or the picture is too small to be shown.
    const pixels = context.createImageData(100, 100);
    crypto.getRandomValues(new Uint8Array(pixels.data.buffer));
    context.putImageData(pixels, 0, 0);
    const clipboardData = new DataTransfer();
    clipboardData.items.add(
      new File([await canvas.convertToBlob()], 'image.png', { type: 'image/png' }),
    );
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  });
  await page.locator('[data-slate-editor] img').first().waitFor(patiently);
  await page.keyboard.press('Control+Enter');
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), { timeout: 40_000 });
  // Without this option the parser puts the picture's data in place of its cid: link, and the link
  // is what is checked below.
  const { attachments, html } = await simpleParser(server.received.at(-1)!.message, {
    skipImageLinks: true,
  });
  // Sorted, because the order of the parts does not matter; capitals come before small letters.
  // The picture belongs to the HTML text, while the files stand on their own.
  expect(attachments.map(({ filename, related = false }) => [filename, related]).sort()).toEqual([
    ['Pasted File.png', true],
    ['notes.txt', false],
    ['notes.txt', false],
  ]);
  const picture = attachments.find(({ related }) => related)!;
  expect(html).toContain(`cid:${picture.cid}`);
  expect(String(attachments.find(({ related }) => !related)!.content)).toBe('Bring the key');

  // Nobody has to allow their own picture.
  await open('Photos');
  // The message that it answers may still be open above it.
  const shown = main.frameLocator('.message-iframe-container iframe').last().locator('img');
  // An image that has not been loaded has a natural width of 0, and this one was drawn 100 pixels
  // wide.
  const width = () => shown.evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width, patiently).toBe(100);
});

it('leaves the colours of a dark window behind when text is copied there', async () => {
  const before = server.received.length;
  const chooseTheme = (name: string) =>
    main.evaluate(theme => AppEnv.config.set('core.theme', theme), name);
  await chooseTheme('ui-dark');
  const page = await answer('Prices');
  // One text from the window itself and one from the frame that shows the message, since the two
  // have documents and styles of their own.
  const copied = [
    page.locator('.message-subject'),
    page.frameLocator('iframe').locator('#inbox-html-wrapper'),
  ];
  for (const text of copied) {
    await text.evaluate(element => {
      // The element may be in the frame, so the window it belongs to is asked. Without the focus
      // there, Control+C would not copy that selection.
      const view = element.ownerDocument.defaultView!;
      view.focus();
      view.getSelection()!.selectAllChildren(element);
    });
    await page.keyboard.press('Control+c');
    await page.locator('[data-slate-editor]').click();
    await page.keyboard.press('Control+v');
  }
  await page.keyboard.press('Control+Enter');
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), { timeout: 40_000 });
  await chooseTheme('ui-light');
  const { html } = await simpleParser(server.received.at(-1)!.message);
  // Just the part above the quote counts, since the quoted message may bring colours of its own.
  const written = String(html).split('gmail_quote')[0]!;
  expect(written).toMatch(/Prices[^]*always[^]*Tea/);
  // With the g flag, match() gives null if nothing is found. The pattern covers background colours
  // as well, as those names also end in "color".
  expect(written.match(/color: ?(rgb|#)[^;]*/g)).toBeNull();
});

it('brings what is written in two windows together', async () => {
  const page = await answer('Choir');
  await page.keyboard.type('On Monday.');
  // The fold hides the quoted text. Its background is compared between the two windows, so that a
  // composer looks the same in both.
  const lookOfFold = (of: Page) =>
    of.getByText('•••').evaluate(fold => getComputedStyle(fold).backgroundColor);
  const look = await lookOfFold(page);
  // Puts the caret before "On Monday.". The new window has to take that place over: "Yes. " is
  // typed there without a click and must give "Yes. On Monday.".
  await page.keyboard.press('Home');
  await page.getByTitle('Popout composer…').click();
  const other = await composerWindow();
  await other.locator('[data-slate-editor]:focus').getByText('On Monday.').waitFor(patiently);
  await other.keyboard.type('Yes. ');
  expect(await lookOfFold(other)).toBe(look);
  await other.getByRole('button', { name: 'Subject', exact: true }).click();
  await other.keyboard.press('End');
  await other.keyboard.type(' practice');
  await other.locator('[data-slate-editor]').click();
  await other.keyboard.press('Control+End');
  await other.keyboard.type('Or Tuesday. ');
  // Typed in the other window, so this shows that the first one follows. The mail is sent only
  // after that.
  await page.locator('[data-slate-editor]').getByText('Or Tuesday.').waitFor({ timeout: 40_000 });
  const before = server.received.length;
  await other.keyboard.press('Control+Enter');
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), { timeout: 40_000 });
  const { subject, text } = await simpleParser(server.received.at(-1)!.message);
  expect(subject).toBe('Re: Choir practice');
  expect(text).toContain('Yes. On Monday.');
  expect(text).toContain('Or Tuesday.');
});

it('opens an answer that stands above another draft, with what was typed meanwhile', async () => {
  await open('Concert');
  await main.keyboard.press('f');
  await main.locator('.to-field input:focus').waitFor(patiently);
  await main.keyboard.type('ann@example.org,');
  // Pressed while the forwarded message is still being written. The words after it are typed
  // without waiting for the answer's composer, and they must not end up in the forward.
  await main.keyboard.press('Control+Shift+R');
  await main.keyboard.type('Yes!');
  await main.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', '<b>Gladly</b>');
    const event = { clipboardData, bubbles: true, cancelable: true };
    // Goes to whatever has the focus at that moment, as a real paste would, even if the composer
    // is not there yet.
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', event));
  });
  const texts = main.locator('[data-slate-editor]');
  // The answer stands above the forward and is thus the first of the two. The pasted word has to
  // come after the typed one, in the order of input.
  await expect.poll(() => texts.first().innerText(), patiently).toMatch(/^Yes!Gladly/);
  expect(await texts.first().locator('strong').innerText()).toBe('Gladly');
  expect(await texts.count()).toBe(2);
});

it('opens a new window with all that is typed and pasted until it is there, and then', async () => {
  await open('Bazaar');
  const devtools = await tellOfFocus(main);
  await main.evaluate(() => AppEnv.focus());
  // The keys from xdotool go to the window that has the focus on the display, so nothing may be
  // pressed before this one has it.
  await expect.poll(() => main.evaluate(() => document.hasFocus()), patiently).toBe(true);
  await press('key', 'ctrl+n');
  const text = 'Hello Ben, the saplings are here. Each key goes to the window that has the focus.';
  // 104 keys at 40 ms each take about 4 seconds, so the first ones fall into the time before the
  // new window is there and the last ones into the time after. Tabs lead to the subject and on to
  // the text.
  await press('type', '--delay', '40', `ben@example.org\t\tTrees\t${text}`);
  const composer = await composerWindow();
  await composer.locator('[data-slate-editor]').getByText(text).waitFor(patiently);
  expect(await composer.getByPlaceholder('Subject').inputValue()).toBe('Trees');
  await composer.getByRole('option', { name: 'ben@example.org' }).waitFor(patiently);

  // Also from there, none of the keys is for the message before.
  await tellOfFocus(composer);
  await press('key', 'ctrl+n');
  await press('type', '--delay', '40', 'ann@example.org\t\tSeeds\tHello Ann');
  // Two composers are open now, and the address tells the new one from the first.
  const next = await running.client.page(
    url => url.search.includes('window=composer-') && url.href !== composer.url(),
  );
  await next.locator('[data-slate-editor]').getByText('Hello Ann').waitFor(patiently);
  await next.getByRole('option', { name: 'ann@example.org' }).waitFor(patiently);
  // Keys meant for the second window would have left "Hello Ann" in the first one.
  expect(await composer.locator('[data-slate-editor]').innerText()).not.toContain('Ann');
  await discard(next);
  // Waiting begins before the draft is deleted, since the notice goes away again after a while.
  const offer = main.getByText('Draft deleted').waitFor(patiently);
  await discard(composer);
  await offer;
  // As the notice does, which may have gone again on a busy machine.
  await main.evaluate(() => {
    (document.activeElement as HTMLElement).blur();
    AppEnv.commands.dispatch('core:undo');
  });
  const again = await composerWindow();
  // Undoing the deletion opens the draft in a window again, with its text complete.
  await again.locator('[data-slate-editor]').getByText(text).waitFor(patiently);
  await discard(again);

  // The command and both pastes run in one go, so no new window can be ready in between. The file
  // and the formatted text both have to be kept until it is.
  await main.evaluate(() => {
    AppEnv.commands.dispatch('core:reply-new-window');
    const files = new DataTransfer();
    files.items.add(new File(['Oaks'], 'trees.txt', { type: 'text/plain' }));
    const formatted = new DataTransfer();
    formatted.setData('text/html', '<b>Gladly</b>');
    for (const clipboardData of [files, formatted]) {
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      document.activeElement!.dispatchEvent(event);
    }
  });
  const reply = await composerWindow();
  await reply.locator('[data-slate-editor] strong').getByText('Gladly').waitFor(patiently);
  await reply.locator('.attachments-area').getByText('Pasted File').waitFor(patiently);
  await discard(reply);
  // The main page is shared with the tests below, which expect it to believe again that it has the
  // focus.
  await devtools.send('Emulation.setFocusEmulationEnabled', { enabled: true });
  await devtools.detach();
});

it('sends what was written last in another window, and closes that one', async () => {
  const before = server.received.length;
  const page = await answer('Choir');
  await page.getByTitle('Popout composer…').click();
  const other = await composerWindow();
  await other.locator('[data-slate-editor]').click();
  await other.keyboard.type('Or Wednesday.');
  await page.bringToFront();
  // Long before the pause after which a draft is saved.
  await page.locator('[data-slate-editor]').getByText('Or Wednesday.').waitFor({ timeout: 6000 });
  // Mail sent from the main window has to close the other window too, and that may happen before
  // the mail arrives, so the wait for it begins here.
  const closed = other.waitForEvent('close');
  await page.locator('[data-slate-editor]').click();
  await page.keyboard.press('Control+Enter');
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), { timeout: 40_000 });
  const { text } = await simpleParser(server.received.at(-1)!.message);
  expect(text).toContain('Or Wednesday.');
  await closed;
});

it('keeps what is written while the server refuses the account', async () => {
  const page = await answer('Market');
  await page.keyboard.type('Gladly, ');
  await server.changePassword(email, 'another');
  // A connection that is already signed in would go on working. Once it is cut, the client has to
  // sign in again, and the old password is refused.
  server.imap.network.cut();
  const syncState = () => main.evaluate(() => AppEnv.config.get('accounts')[0].syncState);
  await expect.poll(syncState, { timeout: 90_000 }).toBe('invalid');
  await page.keyboard.type('at ten.');
  await page.getByTitle('Popout composer…').click();
  const other = await composerWindow();
  await other.locator('[data-slate-editor]').click();
  await other.keyboard.press('Control+Home');
  await other.keyboard.type('Hello! ');
  const whole = 'Hello! Gladly, at ten.';
  await other.locator('[data-slate-editor]').getByText(whole).waitFor(patiently);
  const closed = other.waitForEvent('close');
  // Closing the window, unlike deleting the draft, has to keep the text and leave it in the main
  // window.
  await other.keyboard.press('Control+w');
  await closed;
  const written = () => main.locator('[data-slate-editor]').getByText(whole);
  await written().waitFor(patiently);
  // The database never hears of this one.
  await answer('Bazaar');
  await main.keyboard.type('In the tent?');
  await main.locator('[data-slate-editor]').getByText('In the tent?').waitFor(patiently);

  // The account is still refused at this point, so both texts can come back only from what the
  // client kept on this machine.
  await restart();
  await main.getByText('Drafts', { exact: true }).first().click();
  await main.getByText('In the tent?').waitFor(patiently);
  await main.getByText('Inbox', { exact: true }).first().click();
  await main.getByText('Market', { exact: true }).first().click();
  await written().waitFor(patiently);
  await server.changePassword(email, password);
  // Tells the client that the account works again, with the state that the refusal had changed.
  // The version goes up along with the accounts, as it does in the last test.
  await main.evaluate(() => {
    const { config } = AppEnv;
    const [account, ...others] = config.get('accounts');
    config.set('accounts', [{ ...account, syncState: 'ok' }, ...others]);
    config.set('accountsVersion', config.get('accountsVersion') + 1);
  });
  const drafts = async () => (await draftsOnServer()).join();
  // The texts written during the refusal now reach the server, although the first of them was
  // changed in two windows and both went through a restart.
  await expect.poll(drafts, withinUpload).toContain('Hello! Gladly, at ten.');
  await expect.poll(drafts, withinUpload).toContain('In the tent?');
});

it('has sent everything once, and nothing that was taken back', async () => {
  // The whole list, in order of arrival: "Picnic" is missing because it was taken back, "Fair" is
  // there for two tests, and so is "Choir practice". A mail sent twice would be an extra entry.
  expect(await sentSubjects()).toEqual([
    'Re: Lunch',
    'Re: Fair',
    'Re: Fair',
    'Re: Minutes',
    'Re: Photos',
    'Re: Prices',
    'Re: Choir practice',
    'Re: Choir practice',
  ]);
  // The answer that was taken back is still a draft of this conversation, so the test waits for
  // its text and not for the offer to reply.
  await choose('Picnic');
  await main.locator('[data-slate-editor]').getByText('No, thank you!').waitFor(patiently);
  const drafts = async () => (await draftsOnServer()).join();
  await expect.poll(drafts, withinUpload).toContain('No, thank you!');
  await main.getByTitle('Delete Draft').click();
  await expect.poll(drafts, withinUpload).not.toContain('No, thank you!');
});

it('writes and sends as somebody has just set it otherwise', async () => {
  const before = server.received.length;
  const headers = ['From: Ben Hill <ben@example.org>', `To: Nora Lind <${email}>`];
  server.deliver(email, letter('Orchard', { headers }));
  await main.evaluate(() => {
    const { config } = AppEnv;
    // The settings that are not named here keep their values, as the old ones are spread first.
    config.set('core.composing', {
      ...config.get('core.composing'),
      html: false,
      spellcheck: false,
    });
    const sending = { undoSend: 0, defaultSendType: 'send-and-archive', defaultReplyType: 'reply' };
    config.set('core.sending', { ...config.get('core.sending'), ...sending });
    const [account, ...others] = config.get('accounts');
    // An address that the client adds to each new mail by itself; nothing below types it.
    const autoaddress = { type: 'cc', value: 'kerstin@example.net' };
    config.set('accounts', [{ ...account, autoaddress }, ...others]);
    config.set('accountsVersion', config.get('accountsVersion') + 1);
  });
  await open('Orchard');
  await main.getByText('Write a reply…').click();
  // With HTML switched off, the text is written in a plain text field instead of the editor that
  // the other tests look for.
  await main.locator('textarea:focus').waitFor(patiently);
  await main.keyboard.type('Gladly!');
  // The text and the fields for recipients and subject alike: not one of them may still check the
  // spelling.
  const fields = main.locator('.composer-outer-wrap').locator('textarea, input');
  expect(
    await fields.evaluateAll(all => all.map(each => (each as HTMLElement).spellcheck)),
  ).not.toContain(true);
  await main.keyboard.press('Control+Enter');
  await vi.waitFor(() => expect(server.received).toHaveLength(before + 1), patiently);
  const { to, message } = server.received.at(-1)!;
  // The server lists the recipients of the delivery, so the address in Cc stands beside the one in
  // To.
  expect(to).toEqual(['ben@example.org', 'kerstin@example.net']);
  expect(await simpleParser(message)).toMatchObject({ html: false, text: /^Gladly!\n/ });
  await main.getByText('Moved to Archive').waitFor(patiently);
});
