/**
 * The Activity view of somebody who has sent 20,000 messages in two weeks: whether its figures and its
 * report are right, and how long they take.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type {} from '../../app/src/global/app-env';
import { Contact } from '../../app/src/flux/models/contact';
import { Message } from '../../app/src/flux/models/message';
import { startClientWithMail } from '../client-with-mail';
import { letter } from '../engine-bed';
import { newClientDatabase } from '../client-database';
import { trialAccounts } from '../trial/accounts';
import { print } from './figures';

/**
 * Fills a stopped client's database with generated sent messages and answers, restarts the client,
 * and times two things in its window: the Activity figures and the raw data export. The predicates
 * on a message's index decide both what is written and what is expected, so the shown figures can
 * be checked against a calculation from the same rules. A mismatch, or an export still short of
 * lines after a minute, throws, and the client is stopped either way.
 */
const SENT = 20_000;
const ANSWER_EVERY = 5;
const OPENED_EVERY = 3;
const CLICKED_EVERY = 10;
/** Almost thirteen days in all. */
const BETWEEN_MS = 55_000;

const reader = new Contact({ name: 'Ben', email: 'ben@example.com' });
/**
 * Cut to whole seconds, so every sent date, a multiple of 55 seconds earlier, falls on one too.
 */
const now = Math.floor(Date.now() / 1000) * 1000;

const running = await startClientWithMail({
  fill: (server, email) => server.deliver(email, letter('Harvest')),
});
try {
  await running.page.getByText('Harvest', { exact: true }).first().waitFor();
  await running.page.evaluate(() => AppEnv.config.set('identity', { id: 'nora' }));
  await running.client.stop();
  const { configDir } = running.options;
  // Written between stop and restart, so the client starts with all messages already in its
  // database.
  fill(configDir);

  const page = await running.restart();
  await page.getByText('Activity', { exact: true }).first().waitFor();
  // The start takes its part of the machine.
  await page.waitForTimeout(10_000);
  const start = performance.now();
  await page.getByText('Activity', { exact: true }).first().click();
  // The cover must first be seen active: waiting only for an inactive one could succeed before
  // loading has begun and end the timing too early.
  await page.locator('.activity-sections .loading-cover.active').waitFor();
  await page.locator('.activity-sections .loading-cover:not(.active)').waitFor();
  print('activity: figures of 20,000 sent messages', { milliseconds: performance.now() - start });

  const shown = [
    ...(await page.locator('.metric .figure').allTextContents()),
    ...(await page.locator('.metrics-by-subject tbody td').allTextContents()),
  ];
  compare(shown, expectedFigures());

  const report = join(configDir, 'report.csv');
  // Answers the save dialog at once with the path, as a native dialog could not be operated
  // through the page.
  await page.evaluate(path => {
    AppEnv.showSaveDialog = async (_options, choose) => choose(path);
  }, report);
  const exportStart = performance.now();
  await page.getByText('Export Raw Data').click();
  // One line besides the messages: 1 + 20,000 sent + 4,000 answers = 24,001.
  const lineCount = 1 + SENT + SENT / ANSWER_EVERY;
  let lines: readonly string[] = [];
  while (lines.length < lineCount) {
    if (performance.now() - exportStart > 60_000) throw new Error(`${lines.length} lines only`);
    await page.waitForTimeout(50);
    // A file that cannot be read yet counts as one empty line, so polling goes on; trimEnd keeps a
    // final line break from counting as a line.
    lines = (await readFile(report, 'utf8').catch(() => '')).trimEnd().split('\n');
  }
  print('activity: report of 24,000 messages', { milliseconds: performance.now() - exportStart });
  // Repeated lines collapse in the set, so the right number of lines with duplicates among them
  // still fails.
  compare([new Set(lines).size], [lineCount]);
} finally {
  await running.stop();
}

/** In the place of what the sync engine would have read and the hosted service counted. */
function fill(configDir: string) {
  const database = newClientDatabase(configDir);
  const messages: Message[] = [];
  for (let index = 0; index < SENT; index++) {
    const { email, life: accountId } = trialAccounts[index % 2]!;
    const owner = new Contact({ name: 'Nora', email });
    const facts = { accountId, threadId: `t${index}`, subject: subjectOf(index) };
    // Index 0 is the newest, 55 seconds before now, and its answer follows 27.5 seconds later, so
    // no date lies after now.
    const date = new Date(now - (index + 1) * BETWEEN_MS);
    const link = { url: 'https://garden.example/', click_count: Number(isClicked(index)) };
    messages.push(
      new Message({ ...facts, id: `sent${index}`, date, from: [owner], to: [reader] })
        .directlyAttachMetadata('open-tracking', { open_count: Number(isOpened(index)) })
        .directlyAttachMetadata('link-tracking', { tracked: true, links: [link] }),
    );
    if (!isAnswered(index)) continue;
    const answered = new Date(date.getTime() + BETWEEN_MS / 2);
    messages.push(
      new Message({ ...facts, id: `got${index}`, date: answered, from: [reader], to: [owner] }),
    );
  }
  database.persist(...messages);
  database.close();
}

function subjectOf(index: number): string {
  return index % 2 === 0 ? 'Spring offer' : 'Plan';
}
function isAnswered(index: number): boolean {
  return index % ANSWER_EVERY === 0;
}
function isOpened(index: number): boolean {
  return index % OPENED_EVERY === 0;
}
function isClicked(index: number): boolean {
  return index % CLICKED_EVERY === 0;
}

function expectedFigures(): readonly string[] {
  const all = Array.from({ length: SENT }, (_, index) => index);
  // Rounds up: 6,667 opened of 20,000 is 33.335%, expected as 34%.
  const rate = (part: number, whole: number) => `${Math.ceil((100 * part) / whole)}%`;
  const row = (indexes: readonly number[]) => [
    subjectOf(indexes[0]!),
    String(indexes.length),
    ...[isOpened, isClicked, isAnswered].map(is => {
      // No odd index is divisible by 10, so the Plan row expects a dash for clicks, while Spring
      // offer expects 20% (2000).
      const count = indexes.filter(is).length;
      return count === 0 ? '—' : `${rate(count, indexes.length)} (${count})`;
    }),
  ];
  return [
    (SENT / ANSWER_EVERY).toLocaleString('en-US'),
    SENT.toLocaleString('en-US'),
    ...[isOpened, isClicked, isAnswered].map(is => rate(all.filter(is).length, SENT)),
    ...row(all.filter(index => index % 2 === 0)),
    ...row(all.filter(index => index % 2 === 1)),
  ];
}

function compare(found: readonly unknown[], expected: readonly unknown[]) {
  const [one, other] = [found, expected].map(values => JSON.stringify(values));
  if (one !== other) throw new Error(`Found ${one} instead of ${other}`);
}
