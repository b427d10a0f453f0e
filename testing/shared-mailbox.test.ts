/*
 * Tests one office mailbox that several people use through the hosted service, each in a browser
 * of their own. openAt signs a person in and opens a conversation. The tests type and click there,
 * then look for the outcome outside the page as well: drafts in a snapshot from the service,
 * letters in what the mail server has received. Saving and sending take time, so these checks are
 * polled. One bed serves all the tests, and the last of them removes Ann from it, so a test that
 * needs her has to run before that one.
 */
import { simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterEach, expect, it, vi } from 'vitest';
import { letter } from './engine-bed';
import { ServiceBed, type ServicePerson } from './service-bed';
import { WebBrowser } from './web-client';

// Two browsers begin in each of them, and wait for each other's drafts.
vi.setConfig({ testTimeout: 180_000 });
/**
 * By default expect.poll gives up after a second, too soon for text that has to travel from a
 * browser through the service. A test makes several such waits in a row, so this stays far below
 * the limit for a whole test.
 */
const patiently = { timeout: 30_000 };

const bed = new ServiceBed({ site: true, office: true });
const browsers: WebBrowser[] = [];
// splice(0) empties the list as it hands the browsers over, so the next test begins with none and
// no browser is closed twice.
afterEach(() => Promise.all(browsers.splice(0).map(browser => browser.close())));

/** The conversation as it shows in a browser of the person's own. */
async function openAt(person: ServicePerson, subject: string): Promise<Page> {
  const browser = await WebBrowser.open(bed.site);
  // Listed before the sign-in, so that a browser is closed even when a later step here fails.
  browsers.push(browser);
  const page = await browser.openPage();
  await browser.signIn(page, person);
  await page.locator('.thread-list .list-item', { hasText: subject }).click();
  await page.locator('.message-item-wrap').first().waitFor();
  return page;
}

/**
 * The keys go to whatever has the focus, not to a chosen field. If the editor lost the focus, the
 * letters would act as shortcuts of the page.
 */
const type = (page: Page, text: string) => page.keyboard.type(text, { delay: 60 });

/**
 * Goes by what the service holds, not by what a page shows. Sent messages drop out by the draft
 * flag, so a length of 1 means that one draft with this text has been saved.
 */
const draftsWith = async (text: string) =>
  (await bed.snapshot(bed.office)).lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs)
    .filter(({ draft, body }) => draft && body?.includes(text));

/** What the customers got, without what it answers, below who it is from. */
async function lettersAbout(subject: string): Promise<string[]> {
  // Promise.all keeps the order of the received mail, so callers can compare whole lists. A text
  // is cut at its first empty line: 'Thank you', an empty line and a quotation give 'Thank you'.
  const sent = await Promise.all(bed.mail.received.map(({ message }) => simpleParser(message)));
  return sent
    .filter(message => message.subject === `Re: ${subject}`)
    .map(({ text = '', from }) => `${from!.text}: ${text.split('\n\n')[0]!}`);
}

/**
 * The name tells the writers apart, while the address is the office's for both.
 */
const writtenBy = (name: string, text: string) =>
  `"${name} Example" <${bed.office.email}>: ${text}`;

const answerWith = {
  button: (page: Page) => page.getByText('Write a reply…').click(),
  key: (page: Page) => page.keyboard.press('r'),
};

// The last column says who sends first: 'the first' is Ann, 'the second' is Ben. Both rows run on
// the same bed, so they need different subjects for lettersAbout to keep their letters apart.
it.each([
  ['Hall', 'button', 'the second'],
  ['Garden', 'key', 'the first'],
] as const)(
  'sends two people’s answers to the same mail whole: %s, by %s, from %s',
  async (subject, way, sender) => {
    bed.mail.deliver(
      bed.office.email,
      letter(subject, { headers: ['From: Cara <cara@example.org>'] }),
    );
    const [ann, ben] = await Promise.all([openAt(bed.ann, subject), openAt(bed.ben, subject)]);
    await answerWith[way](ann);
    await type(ann, 'Dear Cara, it is free');
    // Her draft has to be at the service before he answers, as his page is expected to show it
    // next.
    await expect.poll(() => draftsWith('it is free'), patiently).toHaveLength(1);

    // Her draft shows, and his keys are for his own.
    await ben.locator('.message-item-wrap.draft').waitFor();
    await answerWith[way](ben);
    await type(ben, 'Sorry, it is taken');
    await expect.poll(() => draftsWith('it is taken'), patiently).toHaveLength(1);

    const [first, second] = sender === 'the first' ? [ann, ben] : [ben, ann];
    await first.keyboard.press('Control+Enter');
    // Among these letters are the shortcuts that archive the conversation, and that answer everybody.
    await type(second, ' on each Friday, as far as we can tell');
    // One letter is out while the other is still being written. The word typed after this must
    // arrive too, so the open draft has to outlast the other person's sending.
    await expect.poll(() => lettersAbout(subject), patiently).toHaveLength(1);
    await type(second, ' here');
    await second.keyboard.press('Control+Enter');
    const rest = ' on each Friday, as far as we can tell here';
    // In the order of sending. With 'the second', Ben's 'Sorry, it is taken' comes first, then
    // Ann's 'Dear Cara, it is free on each Friday, as far as we can tell here'.
    const expected =
      sender === 'the first'
        ? [['ann', 'Dear Cara, it is free'] as const, ['ben', `Sorry, it is taken${rest}`] as const]
        : [
            ['ben', 'Sorry, it is taken'] as const,
            ['ann', `Dear Cara, it is free${rest}`] as const,
          ];
    await expect
      .poll(() => lettersAbout(subject), patiently)
      .toEqual(expected.map(([name, text]) => writtenBy(name, text)));
    // The address is his as well, and her promises are hers.
    await ben.locator('.message-item-wrap').getByText('ann Example').first().waitFor();
    await ben.locator('.thread-list .list-item', { hasText: subject }).waitFor();
  },
);

it('answers an invitation in the name of whoever has pressed the button', async () => {
  const invitation = [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'METHOD:REQUEST', 'BEGIN:VEVENT', 'UID:fair'],
    ...['DTSTAMP:20260101T000000Z', 'DTSTART:29990105T110000Z', 'SUMMARY:Spring fair'],
    ...['ORGANIZER:mailto:cara@example.org', `ATTENDEE:mailto:${bed.office.email}`],
    ...['END:VEVENT', 'END:VCALENDAR'],
  ];
  const headers = ['From: Cara <cara@example.org>', 'Content-Type: text/calendar; name=invite.ics'];
  const text = invitation.join('\r\n');
  bed.mail.deliver(bed.office.email, letter('Come to the fair', { headers, text }));
  const page = await openAt(bed.ben, 'Come to the fair');
  await page.getByRole('button', { name: 'Accept' }).click();
  // The m flag lets ^ match at the start of a header line within the message. Comparing the whole
  // list also rules out a second acceptance.
  const answers = () =>
    bed.mail.received
      .map(({ message }) => String(message))
      .filter(message => message.includes('Subject: Accepted: Spring fair'))
      .map(message => /^From: (.*)/m.exec(message)?.[1]);
  await expect.poll(answers, patiently).toEqual([`ben Example <${bed.office.email}>`]);

  const ann = await openAt(bed.ann, 'Come to the fair');
  await ann.getByText('Sent', { exact: true }).first().click();
  await ann.locator('.thread-list .list-item', { hasText: 'Accepted: Spring fair' }).click();
  await ann.locator('.message-item-wrap').getByText('ben Example').first().waitFor();
});

it('keeps no mail for whoever may not use the mailbox any more, and no name of theirs for the others', async () => {
  const lea = { email: 'lea@example.org', password: 'lea-secret' };
  await bed.service.addPerson(lea, 'Lea');
  await bed.run(['mailbox', bed.office.email, '--for', lea.email], '');
  const headers = ['From: Cara <cara@example.org>'];
  bed.mail.deliver(bed.office.email, letter('Secret plans', { headers }));
  const browser = await WebBrowser.open(bed.site);
  browsers.push(browser);
  const page = await browser.openPage();
  await browser.signIn(page, lea);
  await page.getByRole('button', { name: `Add ${bed.office.email}` }).click();
  await page.locator('.thread-list .list-item', { hasText: 'Secret plans' }).waitFor(patiently);
  // Lists the names at the top of the site's private file system in this browser.
  const storage = () =>
    page.evaluate(async () => {
      const names = [];
      for await (const name of (await navigator.storage.getDirectory()).keys()) names.push(name);
      return names;
    });
  // Without this check, the empty list expected after the removal would prove nothing.
  expect(await storage()).not.toEqual([]);
  await bed.run(['mailbox', bed.office.email, '--not-for', lea.email], '');
  await page.getByText('No mailboxes yet.').waitFor({ timeout: 60_000 });
  await expect.poll(storage, patiently).toEqual([]);

  // The mailbox has to go on working for Ben without Ann, with his own name on the letter.
  await bed.run(['person', bed.ann.email, '--remove'], '');
  const ben = await openAt(bed.ben, 'Secret plans');
  await answerWith.key(ben);
  await type(ben, 'Thank you');
  await ben.keyboard.press('Control+Enter');
  const thanks = [writtenBy('ben', 'Thank you')];
  await expect.poll(() => lettersAbout('Secret plans'), patiently).toEqual(thanks);
});
