/**
 * 100 mail rules and 1,000 new messages at once: how long it takes until every message lies where it
 * belongs, and how soon the window answers clicks meanwhile.
 */
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { startClientWithMail } from '../client-with-mail';
import { letter } from '../engine-bed';
import { logIn } from '../mail-server/log-in';
import { median, print } from './figures';

const MESSAGES = 1000;
const FORWARDED = 5;
const TEXT = 'The garden club meets on Thursday, and somebody brings cake.\r\n'.repeat(100);

/** They look into all parts of a message. Only the last two ever find what they look for. */
const RULES = `
const { Actions, AccountStore, CategoryStore } = require('quenby-exports');
const kinds = [
  ['from', 'contains'], ['subject', 'contains'], ['anyRecipient', 'equals'],
  ['body', 'contains'], ['subject', 'matchesExpression'],
];
exports.activate = () => {
  window.addRules = () => {
    const [{ id: accountId }] = AccountStore.accounts();
    const bills = CategoryStore.categories(accountId).find(({ path }) => path === 'Bills');
    const add = (templateKey, comparatorKey, value, ...actions) => Actions.addMailRule({
      accountId,
      actions,
      // No mail server knows the stars: these rules are carried out here.
      conditions: [{ templateKey: 'starred', value: 'false' }, { templateKey, comparatorKey, value }],
    });
    for (let index = 0; index < 98; index++) {
      add(...kinds[index % kinds.length], 'shop' + index + '.example', { templateKey: 'star' });
    }
    add('subject', 'beginsWith', 'Urgent', { templateKey: 'forward', value: 'boss@example.com' });
    add('subject', 'endsWith', 'bill', { templateKey: 'changeFolder', value: bills.id });
  };
};
exports.deactivate = () => {};
`;

const running = await startClientWithMail({
  fill(server, email) {
    for (let index = 0; index < 40; index++) server.deliver(email, letter(`Old news ${index}`));
    server.deliver(email, letter('Old bill'), 'Bills');
  },
  packages: { rules: RULES },
});
try {
  const { page, server, email } = running;
  await page.locator('.thread-list .list-item').first().waitFor();
  // Mail that the sync engine finds at its first look into the folder is no news.
  await page.waitForTimeout(10_000);
  await page.evaluate(() => (window as any).addRules());
  await page.waitForTimeout(5000);

  const headers = [`Date: ${new Date().toUTCString()}`];
  const start = performance.now();
  for (let index = 0; index < MESSAGES; index++) {
    const kind = index % 2 === 0 ? 'bill' : 'letter';
    const subject = `${index < 2 * FORWARDED && kind === 'letter' ? 'Urgent' : 'Your'} ${index} ${kind}`;
    server.deliver(email, letter(subject, { headers, text: TEXT }));
  }
  const clicks: number[] = [];
  while ((await countOf('Bills')) < 1 + MESSAGES / 2) {
    if (performance.now() - start > 300_000) throw new Error('The messages are not sorted');
    for (let count = 0; count < 5; count++) clicks.push(await timeOfClick(page));
  }
  print('mail rules: 1,000 messages are sorted by 100 rules', {
    milliseconds: performance.now() - start,
  });
  print('mail rules: a click is answered meanwhile', { milliseconds: median(clicks) });
  print('mail rules: slowest click in twenty', {
    milliseconds: clicks.toSorted((one, other) => one - other)[Math.floor(clicks.length * 0.95)]!,
  });
  // Also what would be sent twice.
  await page.waitForTimeout(20_000);
  if (server.received.length !== FORWARDED) {
    throw new Error(`${server.received.length} messages were forwarded`);
  }
} finally {
  await running.stop();
}

async function countOf(folder: string): Promise<number> {
  const connection = await logIn(running.server);
  const status = await connection.status(folder, { messages: true });
  await connection.logout();
  return (status && status.messages) || 0;
}

/** From the press on a conversation's box to the end of the drawing that follows. */
async function timeOfClick(page: Page): Promise<number> {
  await page.evaluate(() => {
    (window as any).drawn = new Promise(resolve =>
      addEventListener(
        'pointerdown',
        ({ timeStamp }) =>
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp))),
        { capture: true, once: true },
      ),
    );
  });
  await page.mouse.click(272, 110);
  return page.evaluate(() => (window as any).drawn);
}
