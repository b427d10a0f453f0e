/*
 * Tests in a real browser that a draft survives what comes between: another tab, signing out,
 * damaged storage, a lost connection, or another device that sends or deletes it. The tests type
 * into the page and then look in two places: `drafts` reads the browser's own database, and
 * `draftsAtService` takes a snapshot from the service. Where requests to `/tasks` are aborted, a
 * draft stays in the browser alone. Saving takes its time, so both places are mostly polled.
 */
import { simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { letter } from './engine-bed';
import { ServiceBed } from './service-bed';
import { WebBrowser } from './web-client';

// Each begins with a browser that has never seen the client.
vi.setConfig({ testTimeout: 90_000 });

const bed = new ServiceBed({ site: true });
let browser: WebBrowser;
beforeEach(async () => void (browser = await WebBrowser.open(bed.site)));
// If the very first browser failed to open, there is none to close.
afterEach(() => browser?.close());

/** Types a text, and leaves no moment for it to be saved. */
async function write(page: Page, text: string): Promise<void> {
  await page.getByText('New Message').first().click();
  // The field for the recipients takes the focus first.
  await page.locator('.composer-inner-wrap :focus').waitFor();
  const editor = page.locator('.composer-inner-wrap [data-slate-editor]');
  // Above the signature.
  await editor.click({ position: { x: 10, y: 10 } });
  await page.keyboard.type(text, { delay: 20 });
  // This tells only that the editor shows the text. A test that needs it saved has to poll
  // `drafts` or `draftsAtService`.
  await editor.getByText(text).waitFor();
}

/** Ann's, as another device would get them. */
const draftsAtService = async (text: string) =>
  (await bed.snapshot(bed.ann)).lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs)
    .filter(({ draft, body }) => draft && body?.includes(text));

/** The texts of the drafts in the browser's own copy. */
const drafts = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    // The rows come back as one JSON text, so `toContain` searches all drafts at once. While the
    // page has no `__quenby` yet the result is undefined, and a poll tries again.
    const sql = 'SELECT value FROM MessageBody JOIN Message USING (id) WHERE draft';
    return JSON.stringify(await (globalThis as any).__quenby?.webDb.all(sql));
  });

it('keeps what is being written when another tab takes over, and when the person signs out', async () => {
  const first = await browser.openPage();
  await browser.signIn(first, bed.ann);
  await first.getByText('New Message').first().waitFor();
  const second = await browser.openPage();
  await second.getByText('Quenby is open in another tab.').waitFor();
  await first.getByRole('button', { name: 'Tasks' }).click();
  // This text is in no draft, so the second tab has to warn before it takes over.
  await first.getByPlaceholder('Add a task…').fill('Typed, not added');
  await second.getByRole('button', { name: 'Use here' }).click();
  await second.getByText('Save it there, or it will be lost.').waitFor();
  // With the field empty, the warning has lost its reason and the next attempt can go through.
  await first.getByPlaceholder('Add a task…').fill('');
  await write(first, 'Begun in the first tab');
  // Pressed right after the typing, when the draft may not have been saved yet.
  await second.getByRole('button', { name: 'Use here' }).click();
  // Whatever was written there now would get lost.
  await first.locator('.composer-inner-wrap').waitFor({ state: 'hidden' });
  // A trial click only checks that the button could be pressed. A real one would take the client
  // back from the second tab.
  await first.getByRole('button', { name: 'Use here' }).click({ trial: true });
  await expect.poll(() => drafts(second), { timeout: 30_000 }).toContain('Begun in the first tab');

  await browser.context.grantPermissions(['notifications']);
  // Leaves a notification behind, so that signing out has one to remove.
  await second.evaluate(async () => (await navigator.serviceWorker.ready).showNotification('Mail'));
  await write(second, 'Written before leaving');
  await second.locator('.app-bar-avatar').click();
  await second.getByRole('menuitem', { name: 'Sign Out', exact: true }).click();
  await second.getByRole('button', { name: 'Sign in with Kestova' }).waitFor();
  // Names and titles are gathered instead of a count, so a failure shows what was left: stored
  // files, notifications or window places.
  const leftBehind = await second.evaluate(async () => {
    const names = [];
    for await (const name of (await navigator.storage.getDirectory()).keys()) names.push(name);
    const notifications = await (await navigator.serviceWorker.ready).getNotifications();
    const places = Object.keys(localStorage).filter(key => key.startsWith('quenby.windowstate.'));
    return [...names, ...notifications.map(({ title }) => title), ...places];
  });
  expect(leftBehind).toEqual([]);

  // The browser's own copy is gone by now, so the draft can come only from the service.
  await browser.signIn(second, bed.ann);
  await expect.poll(() => drafts(second), { timeout: 30_000 }).toContain('Written before leaving');
});

it('keeps people apart who sign in in two tabs, and what one of them has yet to save', async () => {
  const [first, second] = [await browser.openPage(), await browser.openPage()];
  await browser.signIn(first, bed.ann);
  await write(first, 'Only for Cara');
  await browser.signIn(second, bed.ben);
  await second.getByText('Quenby is open in another tab.').waitFor();
  // As if she came back from there.
  const mailboxes = first.waitForResponse(/accounts/);
  await first.evaluate(() => dispatchEvent(new Event('focus')));
  // Both tabs share one browser context, and Ben was the last to sign in. The first tab must still
  // be answered as Ann.
  expect(await (await mailboxes).text()).toContain(bed.ann.email);
  await first.keyboard.type(', and nobody else', { delay: 20 });
  const atService = () => draftsAtService('Only for Cara, and nobody else');
  await expect.poll(atService, { timeout: 30_000 }).toHaveLength(1);
  // From here on, what Ann types cannot leave this tab, while the second tab is not cut off.
  await first.route('**/tasks', route => route.abort());
  await first.keyboard.type('. Never delivered', { delay: 20 });
  // The text has to be in the browser's copy before the other tab takes over, or there would be
  // nothing to keep.
  await expect.poll(() => drafts(first), { timeout: 30_000 }).toContain('Never delivered');

  await second.getByRole('button', { name: 'Use here' }).click();
  await second.getByText(bed.ben.email).first().waitFor();
  // Ann's draft still waits in this browser, but the client that runs for Ben must not show it.
  expect(await drafts(second)).not.toContain('Only for Cara');
  await second.locator('.app-bar-avatar').click();
  await second.getByRole('menuitem', { name: 'Sign Out', exact: true }).click();
  await browser.signIn(second, bed.ann);
  const rest = () => draftsAtService('Never delivered');
  // The second tab has signed in as Ann and its requests get through, so it can deliver what the
  // first could not.
  await expect.poll(rest, { timeout: 40_000 }).toHaveLength(1);
  // Three clients start in it, one after the other.
}, 180_000);

it('fetches damaged mail anew, and keeps the draft that only this browser has', async () => {
  bed.mail.deliver(bed.ben.email, letter('Lunch'));
  const lunch = (page: Page) => page.locator('.thread-list .list-item', { hasText: 'Lunch' });
  const page = await browser.openPage();
  await browser.signIn(page, bed.ben);
  await lunch(page).waitFor();
  // This holds for this page only. The one opened later can reach the service again.
  await page.route('**/tasks', route => route.abort());
  await write(page, 'Never delivered');
  await expect.poll(() => drafts(page), { timeout: 30_000 }).toContain('Never delivered');
  await page.evaluate(async () => {
    // Conversations are looked for where something else lies.
    const elsewhere = "(SELECT rootpage FROM sqlite_master WHERE type = 'index' LIMIT 1)";
    // SQLite refuses to change `sqlite_master` unless `writable_schema` is on. If the index begins
    // on page 7, `Thread` is now read from page 7 as well, and the wrong number stays in the file
    // for the next page that opens it.
    await (globalThis as any).__quenby.webDb.exec(
      `PRAGMA writable_schema = ON; UPDATE sqlite_master SET rootpage = ${elsewhere} WHERE name = 'Thread'`,
    );
  });
  await page.close({ runBeforeUnload: false });

  const next = await browser.openPage();
  // `openPage` has already waited for one load, so this is a further one: the page loads again
  // before the mail is back.
  await next.waitForEvent('load');
  await lunch(next).waitFor();
  // The mail could be fetched again, but this draft was nowhere else, so it must have been carried
  // over from the damaged database.
  expect(await drafts(next)).toContain('Never delivered');
  const snapshot = async () => JSON.stringify((await bed.snapshot(bed.ben)).lines);
  await expect.poll(snapshot, { timeout: 30_000 }).toContain('Never delivered');
});

it('asks before it signs out with a draft that only this browser has', async () => {
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  // What a page asks for while it still loads would get through, and the draft along with it.
  await page.getByText('New Message').first().waitFor();
  await page.route('**/tasks', route => route.abort());
  await write(page, 'Nowhere else');
  // Listened for before the click, since Playwright dismisses a dialog by itself when nobody
  // listens, and its text could not be read.
  const question = page.waitForEvent('dialog');
  await page.locator('.app-bar-avatar').click();
  await page.getByRole('menuitem', { name: 'Sign Out', exact: true }).click();
  const dialog = await question;
  expect(dialog.message()).toContain('Some drafts have not reached the mail service');
  // Dismissing means no, so nothing may be signed out: the draft has to remain in the database and
  // in the open composer.
  await dialog.dismiss();
  expect(await drafts(page)).toContain('Nowhere else');
  await page.locator('.composer-inner-wrap').getByText('Nowhere else').waitFor();
});

it.each([
  ['Dinner', 1280],
  // There the composer lies over the page.
  ['Supper', 700],
])('sends an answer that was written before its composer was there: %s', async (name, width) => {
  bed.mail.deliver(bed.ann.email, letter(name));
  const page = await browser.openPage();
  await page.setViewportSize({ width, height: 800 });
  await browser.signIn(page, bed.ann);
  await page.locator('.thread-list .list-item', { hasText: name }).click();
  await page.locator('.message-item-wrap').waitFor();
  const devtools = await page.context().newCDPSession(page);
  // Six times slower, so that the keys below arrive while the composer is still being built.
  // Waiting for the editor between them would take away the very case that is tested.
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  await page.keyboard.press('r');
  await page.keyboard.type('At eight');
  await page.keyboard.press('Control+Enter');
  const texts = async () => {
    const sent = await Promise.all(bed.mail.received.map(({ message }) => simpleParser(message)));
    return sent.map(({ subject, text }) => `${subject}: ${text}`);
  };
  // The line break right after the text shows that nothing else was typed on that line, such as a
  // key meant as a shortcut.
  const answer = expect.stringContaining(`Re: ${name}: At eight\n`);
  await expect.poll(texts, { timeout: 40_000 }).toContainEqual(answer);
});

it('goes on over the page where the person was in an answer, with all that they type', async () => {
  bed.mail.deliver(bed.ann.email, letter('Picnic'));
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await page.locator('.thread-list .list-item', { hasText: 'Picnic' }).click();
  await page.locator('.message-item-wrap').waitFor();
  await page.keyboard.press('r');
  await page.keyboard.type('Bring cake');
  const editor = page.locator('[data-slate-editor]:focus');
  await editor.getByText('Bring cake').waitFor();
  // Four steps back, one for each letter, put the caret before `cake`. Typing `bread and ` there
  // gives `Bring bread and cake`; a caret that had moved to the end would give `Bring cakebread
  // and `.
  for (const _letter of 'cake') await page.keyboard.press('ArrowLeft');
  await page.getByTitle('Popout composer…').click();
  await page.keyboard.type('bread and ', { delay: 20 });
  await page.locator('.quenby-composer-overlay').getByText('Bring bread and cake').waitFor();
});

it('brings what was changed and attached without a connection to where the draft is sent from', async () => {
  // Ben's mailbox is only offered to Ann by this. She has it once she has accepted the offer
  // below.
  await bed.run(['mailbox', bed.ben.email, '--for', bed.ann.email], '');
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await page.getByText('New Message').first().waitFor();
  const [offered] = (await bed.ask('GET /v1/mailboxes/available', { as: bed.ann })).json;
  await bed.ask('POST /v1/mailboxes/available', { as: bed.ann, body: { id: offered.id } });
  // As if the person came back from the page where they have added it.
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await page.getByText('2 mailboxes').waitFor();

  await write(page, 'On the train');
  // For each matching draft, whether it has the added words and how many files: `[false, 0]`
  // before the connection is cut, `[true, 2]` at the end.
  const draftsOf = async (person: typeof bed.ann) =>
    (await bed.snapshot(person)).lines
      .filter(({ modelClass }) => modelClass === 'Message')
      .flatMap(({ modelJSONs }) => modelJSONs)
      .filter(({ draft, body }) => draft && body?.includes('On the train'))
      .map(({ body, files }) => [/with a photo/.test(body), files.length]);
  // The service has to know the draft before the connection goes, so that what follows changes an
  // existing one.
  await expect.poll(() => draftsOf(bed.ann), { timeout: 30_000 }).toEqual([[false, 0]]);

  await browser.context.setOffline(true);
  const composer = page.locator('.composer-inner-wrap');
  const choosing = page.waitForEvent('filechooser');
  await page.getByTitle('Attach File').click();
  const photo = { name: 'photo.txt', mimeType: 'text/plain', buffer: Buffer.from('A view') };
  await (await choosing).setFiles(photo);
  await composer.getByText('photo.txt').waitFor();
  // The second file comes by a drop, the other way to attach. The event is made inside the page,
  // since it has to carry a file.
  await composer.locator('[data-slate-editor]').evaluate(editor => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['A way'], 'map.txt', { type: 'text/plain' }));
    editor.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  });
  await composer.getByText('map.txt').waitFor();
  // Changes the sender from Ann to Ben while offline, so the draft has to move to another mailbox
  // later.
  await composer.getByText(`<${bed.ann.email}>`).click();
  await page.getByText(`<${bed.ben.email}>`).last().click();
  await composer.getByText('On the train').click();
  await page.keyboard.press('End');
  await page.keyboard.type(', with a photo', { delay: 20 });
  // Closing the page would lose whatever is not yet in the browser's copy.
  await expect.poll(() => drafts(page), { timeout: 30_000 }).toContain('with a photo');
  await page.close({ runBeforeUnload: false });

  await browser.context.setOffline(false);
  const next = await browser.openPage();
  // The draft has to arrive at Ben's with both files and then be gone from Ann's: moved, not
  // copied.
  await expect.poll(() => draftsOf(bed.ben), { timeout: 30_000 }).toEqual([[true, 2]]);
  await expect.poll(() => draftsOf(bed.ann), { timeout: 30_000 }).toEqual([]);

  await bed.run(['mailbox', bed.ben.email, '--not-for', bed.ann.email], '');
  await next.evaluate(() => dispatchEvent(new Event('focus')));
  await next.getByText('2 mailboxes').waitFor({ state: 'hidden' });
  // Once the mailbox is withdrawn, its drafts have to leave the browser's copy as well.
  await expect.poll(() => drafts(next)).not.toContain('On the train');
});

it('keeps what is written while another device sends the draft', async () => {
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await write(page, 'Begun here');
  const draftsOfService = () => draftsAtService('Begun here');
  await expect.poll(draftsOfService, { timeout: 30_000 }).toHaveLength(1);
  // The draft as the other device knows it, without the words typed next.
  const [draft] = await draftsOfService();
  await page.keyboard.type(', and gone on', { delay: 20 });
  const to = [{ email: bed.ben.email, __cls: 'Contact' }];
  await bed.queue(bed.ann, 'SendDraftTask', { draft: { ...draft, to } });
  const bodies = async () => (await draftsOfService()).map(({ body }) => body);
  // Exactly one draft may remain, with the whole text. Sending the older state must neither take
  // the addition away nor leave a second draft beside it.
  await expect
    .poll(bodies, { timeout: 40_000 })
    .toEqual([expect.stringContaining('Begun here, and gone on')]);
  const composer = page.locator('.composer-inner-wrap');
  await composer.getByText('Begun here, and gone on').waitFor();
});

it('keeps what was written without a connection in a draft that another device sends', async () => {
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await write(page, 'Begun offline');
  const writtenTexts = () => draftsAtService('Begun offline');
  await expect.poll(writtenTexts, { timeout: 30_000 }).toHaveLength(1);
  const [draft] = await writtenTexts();
  await browser.context.setOffline(true);
  await page.keyboard.type(', and gone on', { delay: 20 });
  // With the composer closed, the text has to come back from the stored copy and not from an open
  // editor.
  await page.getByTitle('Close (draft is saved)').click();
  await expect.poll(() => drafts(page)).toContain('Begun offline, and gone on');
  const to = [{ email: bed.ben.email, __cls: 'Contact' }];
  // Counted beforehand, because only the one letter that comes next matters.
  const { length } = bed.mail.received;
  await bed.queue(bed.ann, 'SendDraftTask', { draft: { ...draft, to } });
  // The older text has to be sent before the connection returns, so that the browser finds its
  // draft already gone.
  await expect.poll(() => bed.mail.received, { timeout: 30_000 }).toHaveLength(length + 1);

  await browser.context.setOffline(false);
  const kept = [expect.objectContaining({ body: expect.stringContaining(', and gone on') })];
  await expect.poll(writtenTexts, { timeout: 40_000 }).toEqual(kept);
  // Counts how often the text stands in the browser's drafts. Two would mean that the old draft
  // and the kept one both stayed.
  const copies = async () => (await drafts(page)).match(/Begun offline, and gone on/g)?.length;
  await expect.poll(copies, { timeout: 30_000 }).toBe(1);
});

it.each([
  ['deletes', 'Brunch'],
  ['sends', 'Breakfast'],
])('goes on in an answer that another device %s while somebody writes it', async (deed, name) => {
  bed.mail.deliver(bed.ann.email, letter(name));
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await page.locator('.thread-list .list-item', { hasText: name }).click();
  await page.locator('.message-item-wrap').waitFor();
  await page.keyboard.press('r');
  await page.keyboard.type(`For ${name} I bring`);
  const answers = () => draftsAtService(`For ${name} I bring`);
  await expect.poll(answers, { timeout: 30_000 }).toHaveLength(1);
  const [draft] = await answers();
  // Typed after the snapshot was taken, so the other device acts on a draft that lacks this word.
  await page.keyboard.type(' bread');
  if (deed === 'sends') await bed.queue(bed.ann, 'SendDraftTask', { draft });
  else await bed.queue(bed.ann, 'DestroyDraftTask', { messageIds: [draft.id] });
  // Among these letters are the shortcuts that archive the conversation, and that answer everybody.
  await page.keyboard.type(', a cake and some real coffee', { delay: 100 });
  // The `:focus` matters: the editor must still have the keyboard after the draft has gone, or the
  // letters would work as shortcuts.
  const text = page.locator('[data-slate-editor]:focus');
  await text.getByText(`For ${name} I bring bread, a cake and some real coffee`).waitFor();
});

it('says who has not got a letter that others have, until they have it too', async () => {
  const people = ['cem', 'dora', 'emil'].map(name => `${name}@example.org`);
  const [refused] = people;
  // Refuses one of three recipients for good, as 550 does in SMTP, and gives back the function
  // that ends the refusal.
  const accept = bed.mail.smtp.refuse({
    at: 'recipient',
    address: refused,
    code: 550,
    text: 'Full',
  });
  const { length } = bed.mail.received;
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await write(page, 'See you at eight');
  await page.getByPlaceholder('Subject').fill('Choir');
  await page.locator('.composer-inner-wrap .to input').click();
  // The comma after each address closes it, so three separate recipients come out.
  await page.keyboard.type(people.map(address => `${address},`).join(''));
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  const notice = (shown: Page) =>
    shown.locator('.notice-bar', { hasText: 'Quenby could not send this message: Choir' });
  await notice(page).waitFor({ timeout: 40_000 });
  // The notice has to appear again in a new page, so it cannot live in this one alone.
  await page.close();

  const next = await browser.openPage();
  await notice(next).getByText('Edit Message').click();
  await next.getByText(`(It has reached ${people.slice(1).join(', ')}.)`).waitFor();
  accept();
  // Enter agrees to the question that has just named those who already have the letter.
  await next.keyboard.press('Enter');
  const composer = next.locator('.composer-inner-wrap');
  await composer.getByText('See you at eight').waitFor();
  await composer.getByRole('button', { name: 'Send', exact: true }).click();
  const reached = () => bed.mail.received.slice(length).map(({ to }) => to);
  // The first delivery went to Dora and Emil, the second only to Cem. Nobody may get the letter
  // twice.
  await expect.poll(reached, { timeout: 40_000 }).toEqual([people.slice(1), [refused]]);
  await notice(next).waitFor({ state: 'hidden' });
}, 180_000);
