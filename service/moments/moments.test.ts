import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { afterAll, afterEach, expect, it } from 'vitest';
import type { FolderJSON, MetadataJSON, ThreadJSON } from '../../engine/model-json';
import { clientDraft } from '../../testing/client-draft';
import {
  engineAccount,
  removeEngineProgram,
  startEngine,
  type TestEngine,
} from '../../testing/engine';
import { letter } from '../../testing/engine-bed';
import { logIn } from '../../testing/mail-server/log-in';
import { ServiceBed } from '../../testing/service-bed';
import { SettableClock } from '../../testing/settable-clock';

const bed = new ServiceBed();
const patience = { timeout: 30_000 };
const PACKAGE = 'thread-snooze';
const stops: (() => Promise<unknown>)[] = [];
afterEach(() => Promise.all(stops.splice(0).map(stop => stop())));
afterAll(removeEngineProgram);

/** Ann's desktop, which speaks with the mail server itself. */
async function startDesktop(
  address = bed.site,
  env?: Readonly<Record<string, string>>,
  former?: string,
): Promise<TestEngine> {
  const configDir = former ?? (await mkdtemp(`${tmpdir()}/drovan-`));
  const account = engineAccount(bed.mail);
  const service = { address, token: bed.ann.token };
  const engine = await startEngine({ configDir, account, service, ...(env && { env }) });
  stops.push(async () => {
    await engine.kill('SIGKILL');
    await rm(configDir, { recursive: true, force: true });
  });
  return engine;
}

const isAbout = (subject: string) => (thread: ThreadJSON) => thread.subject === subject;
const soon = (seconds: number) => Math.floor(Date.now() / 1000) + seconds;
const timeOf = ({ metadata }: { readonly metadata: readonly MetadataJSON[] }) =>
  metadata.find(({ pluginId }) => pluginId === PACKAGE)?.value?.['expiration'];

async function putOff(desktop: TestEngine, subject: string, expiration: number | null) {
  const { timeout } = patience;
  const isThere = isAbout(subject);
  const { id: modelId } = await desktop.waitForObject<ThreadJSON>('Thread', isThere, timeout);
  const isWanted = ({ role }: FolderJSON) => role === 'snoozed';
  const folder = await desktop.waitForObject<FolderJSON>('Folder', isWanted, timeout);
  await desktop.perform('ChangeFolderTask', { threadIds: [modelId], folder });
  const about = { modelId, modelClassName: 'thread', pluginId: PACKAGE };
  await desktop.perform('SyncbackMetadataTask', { ...about, value: { expiration } });
}

const hears = (desktop: TestEngine, subject: string, expiration: number) =>
  desktop.waitForObject<ThreadJSON>(
    'Thread',
    thread => thread.subject === subject && timeOf(thread) === expiration,
    patience.timeout,
  );

/** How many moments the desktops have been told of, in which order ever. */
const told = (subject: string, ...desktops: TestEngine[]) =>
  desktops.map(
    ({ lines }) =>
      lines.filter(
        ({ type, modelJSONs }) =>
          type === 'metadata-expiration' && modelJSONs.some(isAbout(subject)),
      ).length,
  );

it('has one device bring back what was put off on another, and browsers know the time', async () => {
  bed.mail.deliver(bed.ann.email, letter('Shared'));
  bed.mail.deliver(bed.ann.email, letter('Alone'));
  const [first, second, lonely] = await Promise.all([
    startDesktop(),
    startDesktop(),
    startDesktop('http://127.0.0.1:9'),
  ]);
  await putOff(lonely, 'Alone', soon(1));
  const browser = await bed.stream(bed.ann);
  await second.waitForObject<ThreadJSON>('Thread', isAbout('Shared'));
  const former = soon(600);
  await putOff(first, 'Shared', former);
  await hears(second, 'Shared', former);
  const { id: threadId } = await browser.object('Thread', each => timeOf(each) === former);

  const fromBrowser = soon(500);
  const about = { modelId: threadId, modelClassName: 'thread', pluginId: PACKAGE };
  const value = { expiration: fromBrowser };
  await bed.queue(bed.ann, 'SyncbackMetadataTask', { ...about, value });
  await hears(second, 'Shared', fromBrowser);

  const current = soon(6);
  await putOff(second, 'Shared', current);
  await hears(first, 'Shared', current);
  await browser.object('Thread', each => timeOf(each) === current);
  await expect.poll(() => told('Shared', first, second).sort(), patience).toEqual([0, 1]);

  const accountId = await bed.mailboxOf(bed.ann);
  const claim = async (claimant: string, ...claims: object[]) => {
    const body = { claimant, claims };
    const { json } = await bed.ask(`POST /claims/${accountId}`, { as: bed.ann, body });
    return json.granted;
  };
  const moment = { threadId, pluginId: PACKAGE, expiration: current };
  expect(await claim('page', moment, { ...moment, expiration: former })).toEqual([false, false]);
  expect(await claim('page', { deed: 'sort 1' }, { deed: 'sort 2' })).toEqual([true, true]);
  expect(await claim('other page', { deed: 'sort 1' }, { deed: 'sort 3' })).toEqual([false, true]);
  // Its answer was lost.
  expect(await claim('page', { deed: 'sort 1' })).toEqual([true]);
  expect(told('Shared', first, second).sort()).toEqual([0, 1]);
  // Without the service a computer goes by what it knows.
  await lonely.waitFor(
    ({ type, modelJSONs }) => type === 'metadata-expiration' && modelJSONs.some(isAbout('Alone')),
    patience.timeout,
  );
  browser.close();
}, 120_000);

it('has one device remind of a message that nobody has answered', async () => {
  const first = await startDesktop();
  const draft = clientDraft('annexampleorg', { subject: 'Unanswered' });
  const value = { expiration: soon(600), sentHeaderMessageId: draft['hMsgId'] };
  const metadata = [{ pluginId: 'thread:send-reminders', v: 1, value }];
  await first.perform('SendDraftTask', { draft: { ...draft, metadata } });
  const mailbox = await logIn(bed.mail);
  const sentMail = () => mailbox.status('Sent', { messages: true });
  await expect.poll(sentMail, patience).toMatchObject({ messages: 1 });
  await mailbox.logout();
  // It reads sent mail at once, and hears of the reminder.
  const second = await startDesktop();
  const about = { modelClassName: 'thread', pluginId: 'send-reminders' };
  const isReminder = ({ subject, metadata }: ThreadJSON) =>
    subject === 'Unanswered' && metadata.some(({ pluginId }) => pluginId === about.pluginId);
  const found = (desktop: TestEngine) =>
    desktop.waitForObject<ThreadJSON>('Thread', isReminder, patience.timeout);
  const [{ id: modelId }, { id: onSecond }] = await Promise.all([found(first), found(second)]);
  const sooner = { ...value, expiration: soon(5) };
  await first.perform('SyncbackMetadataTask', { ...about, modelId, value: sooner });
  const reminded = () => told('Unanswered', first, second).sort();
  await expect.poll(reminded, patience).toEqual([0, 1]);
  await second.perform('SyncbackMetadataTask', { ...about, modelId: onSecond, value: {} });
  expect(reminded()).toEqual([0, 1]);
}, 120_000);

it('goes by what was decided last, though a computer’s clock is an hour ahead', async () => {
  const clock = await SettableClock.make();
  await clock.putForward(3_600_000);
  const folder = await mkdtemp(`${tmpdir()}/drovan-`);
  bed.mail.deliver(bed.ann.email, letter('Hasty'));
  const [hasty, offline] = await Promise.all([
    startDesktop(bed.site, clock.env),
    startDesktop('http://127.0.0.1:9', undefined, folder),
  ]);
  const [first, last] = [soon(50_000), soon(60_000)];
  await putOff(hasty, 'Hasty', first);
  await putOff(offline, 'Hasty', last);
  await offline.kill();
  await startDesktop(bed.site, undefined, folder);
  await hears(hasty, 'Hasty', last);
  await clock.remove();
}, 120_000);
