/*
 * Runs the sync engine against a test mail server and checks the lines it prints, the rows it
 * stores and how its process ends. Whether a letter is delivered before or after the engine has
 * read the mailbox decides whether it counts as news, so the order of deliveries and starts
 * matters in these tests. Results come while the engine runs, which is why they are waited for or
 * polled.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { engineAccount } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, PrintedMessageKeys, ThreadJSON } from '../model-json';

const bed = new EngineBed();
const ann = 'ann@example.org';
type PrintedMessage = MessageJSON & PrintedMessageKeys;
const isAnnounced = (message: PrintedMessage) => message.headersSyncComplete === true;

it('shows folders, conversations and, when asked, texts', async () => {
  bed.server.deliver(ann, letter('Lunch', { headers: ['Message-ID: <lunch@example.org>'] }));
  bed.server.deliver(ann, letter('Re: Lunch', { headers: ['References: <lunch@example.org>'] }));
  const engine = await bed.start();

  const inbox = await engine.waitForObject<FolderJSON>('Folder', ({ role }) => role === 'inbox');
  expect(inbox.localStatus.syncedMinUID).toBeGreaterThanOrEqual(1);
  const thread = await engine.waitForObject<ThreadJSON>('Thread');
  expect(thread).toMatchObject({ subject: 'Lunch', unread: true, inAllMail: true });
  const messages = bed.stored<MessageJSON>('Message');
  expect(messages.map(({ subject }) => subject).sort()).toEqual(['Lunch', 'Re: Lunch']);

  // One id is known and one is not: the unknown one must not keep the other from being answered.
  engine.send({ type: 'need-bodies', ids: [messages[0].id, 'never-heard-of'] });
  const answer = await engine.waitForObject<PrintedMessage>(
    'Message',
    ({ id, body }) => id === messages[0].id && body !== undefined,
  );
  expect(answer.body).toBe('Hello Ann\n');
  // An id without a message gets an answer too, as an unpersist of that id.
  await engine.waitFor(
    ({ type, modelJSONs }) => type === 'unpersist' && modelJSONs[0].id === 'never-heard-of',
  );
});

it('announces what arrives, and nothing that was there before', async () => {
  bed.server.deliver(ann, letter('Old'));
  const engine = await bed.start();
  await engine.waitForObject('Message');
  for (let i = 0; i < 3; i++) bed.server.deliver(ann, letter(`New ${i}`));

  // Gathers from all lines printed so far. Sorting makes the order of arrival irrelevant, while a
  // message announced twice would appear twice and fail the comparison. For fullSyncComplete the
  // body has to be there as well.
  const subjectsWith = (key: 'headersSyncComplete' | 'fullSyncComplete') =>
    engine.lines
      .filter(({ modelClass }) => modelClass === 'Message')
      .flatMap(({ modelJSONs }) => modelJSONs as PrintedMessage[])
      .filter(message => message[key] && (key !== 'fullSyncComplete' || message.body))
      .map(({ subject }) => subject)
      .sort();
  const news = ['New 0', 'New 1', 'New 2'];
  await expect.poll(() => subjectsWith('fullSyncComplete'), { timeout: 9000 }).toEqual(news);
  // Not polled: once the texts are complete, the headers must have been announced already, and Old
  // must not be among them.
  expect(subjectsWith('headersSyncComplete')).toEqual(news);
});

it('announces in one line what has arrived while it was away', async () => {
  const first = await bed.start();
  await first.waitForObject<FolderJSON>('Folder', ({ localStatus }) => !localStatus.busy);
  // The wait above is met by the first folder that is idle. Here all stored folders have to be, so
  // that the 50 letters count as news and not as part of a first reading.
  await expect
    .poll(() => bed.stored<FolderJSON>('Folder').every(({ localStatus }) => !localStatus.busy))
    .toBe(true);
  await first.kill();
  for (let i = 0; i < 50; i++) bed.server.deliver(ann, letter(`New ${i}`));
  const second = await bed.start();
  const line = await second.waitFor(
    ({ modelClass, modelJSONs }) =>
      modelClass === 'Message' && (modelJSONs as PrintedMessage[]).some(isAnnounced),
  );
  // This is the first line with an announced message, so news split over several lines would give
  // fewer than 50 here.
  expect(line.modelJSONs).toHaveLength(50);
});

it('comes back with the same rows after the database was deleted, and announces nothing', async () => {
  bed.server.deliver(ann, letter('Stays'));
  const first = await bed.start();
  await first.waitForObject('Thread');
  // Stays was there before the first run and Arrives came during it; after the database is built
  // anew neither may be announced.
  bed.server.deliver(ann, letter('Arrives'));
  await first.waitForObject<PrintedMessage>('Message', isAnnounced);
  const before = bed.stored<ThreadJSON>('Thread');
  expect(await first.kill()).toMatchObject({ signal: 'SIGTERM', standardError: '' });
  await bed.deleteDatabase();

  const second = await bed.start();
  // Sorted, so that only the ids count and not the order in which the rows were written again.
  const idsOf = (threads: readonly ThreadJSON[]) => threads.map(({ id }) => id).sort();
  await expect
    .poll(() => idsOf(bed.stored<ThreadJSON>('Thread')), { timeout: 9000 })
    .toEqual(idsOf(before));
  // Told after everything that has been read before it.
  bed.server.deliver(ann, letter('Arrives later'));
  await second.waitForObject<PrintedMessage>('Message', isAnnounced);
  const messages = second.lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs as PrintedMessage[]);
  // A set, because one message may be printed with the key more than once.
  expect(new Set(messages.filter(isAnnounced).map(({ subject }) => subject))).toEqual(
    new Set(['Arrives later']),
  );
});

it('ends with its client', async () => {
  const engine = await bed.start();
  await engine.waitForObject('Folder');
  engine.closeInput();
  expect(await engine.ended).toMatchObject({ code: 0, standardError: '' });
});

it('gives up on a refused login only after a second try', async () => {
  const engine = await bed.start(
    engineAccount(bed.server, undefined, { imap_password: 'wrong-secret' }),
  );
  const start = Date.now();
  const { code, final, standardError } = await engine.ended;
  expect({ code, standardError }).toEqual({ code: 1, standardError: '' });
  expect(JSON.parse(final)).toMatchObject({
    error: 'ErrorAuthentication',
    error_service: 'imap',
  });
  // An engine that gave up at the first refusal would end well before these nine seconds.
  expect(Date.now() - start).toBeGreaterThan(9000);
  const log = await readFile(join(bed.configDir, 'drovan-annexampleorg.log'), 'utf8');
  expect(log).not.toContain('wrong-secret');
});
