/*
 * Runs the whole mail client against a small HTTP server that plays the sender of the mail and
 * notes each picture it is asked for. The letters delivered before the client starts carry that
 * server's address, so the list of requests shows what opening, answering or forwarding a message
 * gives away. The tests share one client, one page and that list, and they build on each other:
 * the first needs the list still empty, and later ones rely on permissions given and messages left
 * open before them.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { FrameLocator, Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { newMessageId } from '../app/src/flux/models/utils/own-message-id';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const PIXEL = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64');

/** Nobody knows how high it is before it is here. */
const TOWER = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="700"><rect width="40" height="700"/></svg>`;
/**
 * Does nothing until a tower has been asked for. From then on it answers the latest such request,
 * so a test decides when the picture comes.
 */
let sendTower = () => {};

/** What the sender has learned of the reader. */
let requests: string[] = [];
/**
 * The referrer is appended to the path, so a request that carried one would no longer equal a
 * plain '/img' and the exact comparisons below would fail.
 */
const sender = createServer((request, response) => {
  // A picture is asked for without a word about who asks.
  requests.push(`${request.url}${request.headers.referer ?? ''}`);
  // The request is already noted but stays unanswered, which leaves the message laid out without
  // the picture's height for as long as a test needs.
  if (request.url!.startsWith('/tower')) {
    sendTower = () => response.setHeader('Content-Type', 'image/svg+xml').end(TOWER);
    return;
  }
  response.setHeader('Content-Type', 'image/gif').end(PIXEL);
});

/** Every way in which mail asks for a picture, some of them in disguise. */
const offer = (away: string) => `
  <html><head><link rel="stylesheet" href="${away}/link.css">
  <style>@import "${away}/import.css"; @font-face { font-family: a; src: url(${away}/font) }
  p { font-family: a; background: white url(${away}/style) }</style></head>
  <body background="${away}/body"><p>Everything must go</p>
  <img src="${away}/img" width="40" height="40"><img srcset=", ${away}/srcset 1x" alt="">
  <img src="&#1;${away}/control" alt=""><img src="%20${away}/blank" alt="">
  <table background="${away}/table"><tr><td style="background-image: url('${away}/cell')">sale</td></tr></table>
  <div style="background:u\\72l(${away}/escaped)">escaped</div>
  <div style="background: image-set('${away}/set' 1x)">set</div></body></html>`;

/** As many newsletters begin, and some that wait for a script. The picture is as high as it is wide, which nobody knows before it is here. */
const newsletter = (away: string) => `
  <style>html, body { height: 100% !important; margin: 0; visibility: hidden }</style>
  <p style="color: #111">Everything must go</p><img src="${away}/hat" alt="A hat" style="width: 300px">
  <table background="${away}/beach"><tr><td style="background: url(${away}/sand)">Summer <img src="${away}/sun" alt="sun"></td></tr></table>
  <ul><li style="background: url(${away}/arrow) no-repeat">Beside an arrow</li></ul>
  <p>Unsubscribe</p>`;

/** A forwarded offer, as a program leaves it that marks quotes in a way of its own. */
const begun = (subject: string, messageId: string, picture: string) =>
  letter(subject, {
    headers: [`Message-ID: <${messageId}>`, 'Content-Type: text/html; charset=utf-8'],
    text: `<p>See below</p><div class="forwarded-by-us"><p>Everything must go</p><img src="${picture}"></div>`,
  });

/**
 * Both are set before the first test. The page is replaced when the last test restarts the client,
 * so the helpers read this variable afresh on each call.
 */
let running: ClientWithMail;
let page: Page;

beforeAll(async () => {
  // Port 0 lets the system pick a free port. It is known only once the server listens, and the
  // letters need it, so this comes before the client is started.
  await new Promise<void>(resolve => sender.listen(0, '127.0.0.1', resolve));
  const away = `http://127.0.0.1:${(sender.address() as AddressInfo).port}`;
  running = await startClientWithMail({
    fill(server, email) {
      const deliver = (subject: string, from: string, text: string) =>
        server.deliver(
          email,
          letter(subject, {
            headers: [`From: ${from}`, 'Content-Type: text/html; charset=utf-8'],
            text,
          }),
        );
      deliver('First offer', 'Shop <shop@example.org>', offer(away));
      // The prefix tells the requests of this letter from those of the first: '/second/img'
      // against '/img'. Its address also differs, by the part after the plus sign.
      deliver('Second offer', 'Shop <Shop+news@example.org>', offer(`${away}/second`));
      deliver('New hats', 'Hats <hats@example.org>', newsletter(away));
      // The number of steps is the distance between the picture and the last line. With 60 the end
      // has to be scrolled to, with 1 it follows closely. It is also in the path, as '/tower-60'.
      for (const [subject, steps] of [
        ['Long way up', 60],
        ['Short way up', 1],
      ] as const) {
        deliver(
          subject,
          'Walks <walks@example.org>',
          `<p>We went up.</p><img src="${away}/tower-${steps}">${'<p>A step</p>'.repeat(steps)}<p>There</p>`,
        );
      }
      // The sender is the account's own address, so this counts as something the person has
      // written.
      deliver(
        'Did you get it',
        `Nora Lind <${email}>`,
        `<p>Yes?</p><img src="${away}/read?me=private">`,
      );
      // Each of them alone must be noticed, too.
      deliver('Disguised one', 'a@example.org', `<p>x</p><img src="&#2;${away}/only-control">`);
      // Here an encoded space stands before the address, where a check for a leading "http" would
      // not find it.
      deliver('Disguised two', 'a@example.org', `<p>x</p><img src="%20${away}/only-blank">`);
      // The template turns the doubled backslash into one. CSS reads \72 as the letter r, so the
      // browser sees url( where a search of the text for "url(" finds nothing.
      deliver(
        'Disguised three',
        'a@example.org',
        `<p style="background:u\\72l(${away}/only-escaped)">x</p>`,
      );
      // Browsers skip commas at the start of a srcset, so the address after it is still a
      // candidate.
      deliver('Disguised four', 'a@example.org', `<p>x</p><img srcset=",${away}/only-comma 1x">`);
      // Apart from subject and picture, the two drafts differ only in their Message-ID. The second
      // has one made by the client's own function, which is what marks it as begun here.
      for (const [subject, messageId] of [
        ['Begun elsewhere', 'begun@elsewhere.example'],
        ['Begun here', newMessageId()],
      ] as const) {
        // The path follows from the subject: 'Begun here' asks for '/Begun-here'.
        const picture = `${away}/${subject.replace(' ', '-')}`;
        server.deliver(email, begun(subject, messageId, picture), 'Drafts', { flags: ['\\Draft'] });
      }
    },
  });
  page = running.page;
});
// If the client failed to start there is nothing to stop, but the server must still be closed.
afterAll(async () => {
  await running?.stop();
  sender.close();
});

/**
 * Opens a message from the list and resolves once the given text is visible in its frame.
 * Playwright waits for visibility, so a newsletter that hides its body passes only if the client
 * shows it regardless.
 */
async function open(subject: string, text = 'Everything must go'): Promise<FrameLocator> {
  // Goes back to the list first, because a conversation may still be open from an earlier step.
  await page.evaluate(() => AppEnv.commands.dispatch('core:pop-sheet'));
  await page.getByText(subject).first().click({ timeout: 60_000 });
  const message = page.frameLocator('.message-iframe-container iframe');
  await message.getByText(text).first().waitFor();
  // A request that should not happen leaves nothing to wait for, so some time passes before a
  // caller looks at the list.
  await page.waitForTimeout(500);
  return message;
}

/** Opens the conversation in view in a window of its own. */
async function popOut(): Promise<Page> {
  await page.getByTitle('Popout thread').click();
  return running.client.page(url => (url.searchParams.get('window') ?? '').startsWith('thread-'));
}

/**
 * The natural width stays 0 until the picture's data has arrived, and also if loading fails. The
 * function is run inside the page, so it must not use anything from outside itself.
 */
const isLoaded = (image: HTMLImageElement | SVGElement) =>
  (image as HTMLImageElement).naturalWidth > 0;

/**
 * Without the exact match the name would also fit the button "Always show images from …", as names
 * are otherwise compared by part and without regard to case.
 */
const showImages = () => page.getByRole('button', { name: 'Show Images', exact: true });

/** Shows what the composer that was opened last quotes. */
async function openQuote(window: Page): Promise<Locator> {
  // Earlier composers can still be in the page: after a reply and a forward of the same message,
  // the last one is the forward.
  const composer = window.locator('.composer-outer-wrap').last();
  await composer.locator('[data-slate-editor]').waitFor();
  const control = composer.locator('.quoted-text-control');
  // The quote may be shown already, and then there is no control to click. The wait that follows
  // covers both cases.
  if (await control.isVisible()) await control.click();
  await composer.getByText('Everything must go').waitFor();
  return composer;
}

it('tells no sender that a message is read, answered or forwarded', async () => {
  // Each disguise is in a message of its own. In the big offer, one picture that is recognised
  // could hide that another is not.
  for (const number of ['one', 'two', 'three', 'four']) await open(`Disguised ${number}`, 'x');
  await open('First offer');
  // The button appears only where pictures were held back, so this proves that the offer's
  // pictures were noticed and not merely lost.
  await showImages().waitFor();
  for (const command of ['core:reply', 'core:forward']) {
    await page.evaluate(name => AppEnv.commands.dispatch(name), command);
    await openQuote(page);
    await page.waitForTimeout(1000);
  }
  // Covers everything since the client started, so this test has to run before any that lets
  // pictures load.
  expect(requests).toEqual([]);
});

/** Opens a draft from the list of drafts, in a window of its own. */
async function goOnIn(subject: string): Promise<Page> {
  await page.evaluate(() => AppEnv.commands.dispatch('core:pop-sheet'));
  await page.getByText('Drafts', { exact: true }).first().click();
  await page.locator('.draft-list').getByText(subject).dblclick();
  const window = await running.client.page(url =>
    (url.searchParams.get('window') ?? '').startsWith('composer-'),
  );
  await window.locator('[data-slate-editor]').getByText('Everything must go').waitFor();
  await window.waitForTimeout(1000);
  return window;
}

it('tells no sender that somebody goes on in a draft of another mail program', async () => {
  const setting = 'core.reading.autoloadImages';
  // The server adds to whatever list the variable holds at that moment, so a new array is enough
  // to start counting again.
  requests = [];
  await (await goOnIn('Begun elsewhere')).close();
  expect(requests).toEqual([]);
  // Whoever has pasted a picture here knows it.
  await (await goOnIn('Begun here')).close();
  expect(requests).toEqual(['/Begun-here']);
  // With automatic loading on, the foreign draft asks for its picture too. The setting is put back
  // at the end, since later tests expect pictures to be held back.
  await page.evaluate(name => AppEnv.config.set(name, true), setting);
  await (await goOnIn('Begun elsewhere')).close();
  expect(requests).toEqual(['/Begun-here', '/Begun-elsewhere']);
  await page.evaluate(name => AppEnv.config.set(name, false), setting);
});

it('shows in such a draft what somebody puts in themselves', async () => {
  requests = [];
  const picture = (name: string) =>
    `<img src="http://127.0.0.1:${(sender.address() as AddressInfo).port}/${name}">`;
  await page.evaluate(
    body => {
      const signature = { id: 'initial', title: 'Firm', body, data: {} };
      AppEnv.config.set('signatures', { initial: signature });
    },
    `<p>Ann</p>${picture('logo')}`,
  );
  // The draft's own picture must stay held back throughout: the exact lists below have no
  // '/Begun-elsewhere' in them.
  const window = await goOnIn('Begun elsewhere');
  // Puts the cursor into the text, where the paste is to go.
  await window.locator('[data-slate-editor]').getByText('See below').click();
  await window.locator('[data-slate-editor]').evaluate((editor, html) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', html);
    // The event has to bubble to reach a listener further up than the editor element, and be
    // cancelable so that the editor can take the paste over.
    const options = { clipboardData, bubbles: true, cancelable: true };
    editor.dispatchEvent(new ClipboardEvent('paste', options));
  }, picture('pasted'));
  await expect.poll(() => requests).toEqual(['/pasted']);
  await window.locator('.signature-button-dropdown').click();
  await window.getByText('Firm', { exact: true }).click();
  await expect.poll(() => requests).toEqual(['/pasted', '/logo']);
  await window.close();
  // The drafts were in view. The next test looks for its message by subject in the list on screen,
  // which must be the inbox again.
  await page.getByText('Inbox', { exact: true }).first().click();
});

it('loads the pictures of one message when they are wanted', async () => {
  await open('First offer');
  await showImages().first().click();
  // Other paths may be in the list, such as '/pasted' and '/logo' from the test before, so only
  // the presence of these three is asked for.
  await expect.poll(() => requests).toEqual(expect.arrayContaining(['/img', '/table', '/cell']));
  expect(await showImages().count()).toBe(0);
  const popped = await popOut();
  const offer = popped.frameLocator('.message-iframe-container iframe');
  await expect.poll(() => offer.locator('img').first().evaluate(isLoaded)).toBe(true);
  await popped.close();
  await open('Second offer');
  // The permission was for one message and does not extend to another one from the same shop.
  expect(requests.filter(path => path.startsWith('/second'))).toEqual([]);
});

/** How often the colours of each element are turned round: twice leaves them as they are. */
const turns = (elements: Locator) =>
  elements.evaluateAll(found =>
    found.map(element => {
      let count = 0;
      // Filters of ancestors act on their descendants, so the whole chain counts. It ends at the
      // root of the message's own document; a filter on the frame around it is not seen.
      for (let each: Element | null = element; each; each = each.parentElement) {
        if (getComputedStyle(each).filter !== 'none') count += 1;
      }
      return count;
    }),
  );

it('shows a newsletter to its end when its pictures have come, in their own colours', async () => {
  const setting = 'core.reading.emailRenderMode';
  await page.evaluate(name => AppEnv.config.set(name, 'dark'), setting);
  const message = await open('New hats');
  // Four elements: the hat, the table, its cell and the sun inside that cell.
  const pictures = message.locator('img, table, td');
  // The words that stand in their place are as light as all others.
  expect(await turns(pictures)).toEqual([1, 1, 1, 1]);
  await showImages().click();
  // One turn comes from above and one from the picture. The sun lies in a cell in a table that
  // both have backgrounds, so if each of them turned again it would count 4 instead of 2.
  await expect.poll(() => turns(pictures)).toEqual([2, 2, 2, 2]);
  // The list item has a background as well, but it keeps its single turn and so its text stays
  // light.
  expect(await turns(message.locator('li'))).toEqual([1]);
  const end = message.getByText('Unsubscribe');
  const frame = page.locator('.message-iframe-container iframe');
  // The distance between the lower edges of the last paragraph and of the frame. Both boxes are
  // measured from the page's viewport, so they can be compared across the frame; 0 means nothing
  // is cut off or left over.
  const roomBelow = async () => {
    const [text, all] = await Promise.all([end.boundingBox(), frame.boundingBox()]);
    return Math.abs(Math.round(all!.y + all!.height - text!.y - text!.height));
  };
  // The hat is 300 pixels wide and grows to 300 high when it arrives, so measuring the room
  // earlier would prove nothing.
  await expect.poll(() => message.locator('img').first().evaluate(isLoaded)).toBe(true);
  await expect.poll(roomBelow).toBe(0);
  await page.evaluate(name => AppEnv.config.set(name, 'theme'), setting);
});

it('leaves what is being read where it is when a picture above it comes', async () => {
  const message = await open('Long way up', 'We went up');
  await showImages().click();
  // Until this request has come, sendTower would have nothing to answer.
  await expect.poll(() => requests).toContain('/tower-60');
  const end = message.getByText('There');
  await end.scrollIntoViewIfNeeded();
  // Measured after scrolling and before the picture comes. Left alone, the line would then move
  // down by up to 700 pixels.
  const { y } = (await end.boundingBox())!;
  sendTower();
  const picture = message.locator('img');
  await expect.poll(() => picture.evaluate(isLoaded)).toBe(true);
  await page.waitForTimeout(500);
  expect((await picture.boundingBox())!.height).toBe(700);
  expect(Math.abs((await end.boundingBox())!.y - y)).toBeLessThan(2);
});

it('keeps the answer in view that is being written when a picture above it comes', async () => {
  const message = await open('Short way up', 'We went up');
  await showImages().click();
  // Waiting for this path matters, as sendTower still holds the answer to the tower of the test
  // before.
  await expect.poll(() => requests).toContain('/tower-1');
  await page.evaluate(() => AppEnv.commands.dispatch('core:reply'));
  const text = page.locator('[data-slate-editor]:focus');
  await text.waitFor();
  await page.waitForTimeout(1000);
  sendTower();
  await expect.poll(() => message.locator('img').evaluate(isLoaded)).toBe(true);
  await page.waitForTimeout(500);
  const { y, height } = (await text.boundingBox())!;
  // The lower edge of the focused editor must lie above the bottom of the window.
  expect(y + height).toBeLessThan(await page.evaluate(() => innerHeight));
});

it('loads them in an answer as well, also in a window of its own', async () => {
  await open('First offer');
  await page.evaluate(() => AppEnv.commands.dispatch('core:forward'));
  // Quoted mail sits in the part of the composer that cannot be edited. Its picture may load here
  // because an earlier test allowed the pictures of this message.
  const picture = (composer: Locator) =>
    composer.locator('.uneditable-content img[src$="/img"]').evaluate(isLoaded);
  const composer = await openQuote(page);
  await expect.poll(() => picture(composer)).toBe(true);
  await composer.locator('.show-popout').click();
  const window = await running.client.page(url =>
    (url.searchParams.get('window') ?? '').startsWith('composer-'),
  );
  const popped = await openQuote(window);
  await expect.poll(() => picture(popped)).toBe(true);
  await window.close();
  await open('Second offer');
});

it('does not take the person for the reader of what they have sent, in no window', async () => {
  const setting = 'core.reading.autoloadImages';
  await page.evaluate(name => AppEnv.config.set(name, true), setting);
  await open('Did you get it', 'Yes?');
  const popped = await popOut();
  await popped.frameLocator('.message-iframe-container iframe').getByText('Yes?').waitFor();
  await popped.waitForTimeout(500);
  // Even with automatic loading on, neither the main window nor the popped-out one has asked for
  // the picture.
  expect(requests.filter(path => path.startsWith('/read'))).toEqual([]);
  await popped.close();
  await page.evaluate(name => AppEnv.config.set(name, false), setting);
  // Leaves this message open with its pictures held back: the next test begins by clicking a
  // button in it.
  await open('Second offer');
});

it('remembers a trusted sender', async () => {
  await page.getByRole('button', { name: /^Always show images from Shop/ }).click();
  await expect.poll(() => requests).toContain('/second/img');
  page = await running.restart();
  // Cleared after the restart, so that '/second/img' can only come from the new run, which must
  // have kept the choice.
  requests = [];
  await open('Second offer');
  await expect.poll(() => requests).toContain('/second/img');
  expect(await showImages().count()).toBe(0);
});
