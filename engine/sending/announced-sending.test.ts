/*
 * Checks that the server's copy of a draft follows each change of its sending moment, because
 * other devices read the moment from a header of that copy. The engine gets the changes as
 * metadata tasks, and a second IMAP client reads the header back. In between, the line is cut, the
 * engine is killed or the draft goes through the trash, and in the end the header must say "none".
 * One settable clock serves the whole run, and only an engine started with its environment sees
 * the time put forward.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import { SettableClock } from '../../testing/settable-clock';
import type { MessageJSON } from '../model-json';

const bed = new EngineBed();
const SOON = { timeout: 40_000, interval: 300 };
/** In seconds, beyond all tests. */
const LATER = 4e9;
/**
 * In milliseconds, unlike LATER, so a moment made with it is divided by 1000 before it is set.
 */
const HOUR = 3_600_000;

let clock: SettableClock;
beforeAll(async () => void (clock = await SettableClock.make()));
afterAll(() => clock.remove());

/** What other devices read of it. */
const moments = () =>
  bed.otherProgram(async program => {
    await program.mailboxOpen('Drafts');
    const drafts = await program.fetchAll('1:*', { headers: ['X-Quenby-Send-Later'] });
    // Takes the first word after the header's name: "4000000000" from "X-Quenby-Send-Later:
    // 4000000000 1 …". A draft without the header gives undefined.
    return drafts.map(({ headers }) => /: (\S+)/.exec(`${headers}`)?.[1]);
  });

/**
 * Null as expiration cancels the sending.
 */
const setMoment = (engine: TestEngine, { id }: MessageJSON, expiration: number | null) =>
  engine.perform('SyncbackMetadataTask', {
    ...{ modelId: id, modelClassName: 'message', pluginId: 'send-later', value: { expiration } },
  });

function goOffline(isOffline: boolean): void {
  const { network } = bed.server.imap;
  network.offline = isOffline;
  // Connections that are already open have to go too, or an upload could still finish over one of
  // them.
  if (isOffline) network.cut();
}

it('tells other devices of a cancellation that was made while an upload waited for the line', async () => {
  const headers = ['From: ann@example.org', 'To: ben@example.org'];
  bed.server.deliver('ann@example.org', letter('Lunch', { headers }), 'Drafts');
  const engine = await bed.start();
  const row = await engine.waitForObject<MessageJSON>('Message');
  await setMoment(engine, row, LATER);
  await expect.poll(moments, SOON).toEqual([`${LATER}`]);

  goOffline(true);
  // Gives the engine something to upload that cannot leave yet. If that went out as it was put
  // together, the header would end as 4000000060 and not as "none".
  await setMoment(engine, row, LATER + 60);
  // Time enough to put the message together.
  await new Promise(resolve => setTimeout(resolve, 3000));
  await setMoment(engine, row, null);
  goOffline(false);
  await expect.poll(moments, SOON).toEqual(['none']);
}, 100_000);

it('tells them also of a draft whose text was not here then, after a new start', async () => {
  const text = [
    `X-Quenby-Send-Later: ${LATER} 1 0123abcd <there@example.org>`,
    ...['Message-ID: <there@example.org>', 'From: ann@example.org', 'To: ben@example.org'],
    // Texts of old messages with files are only fetched when somebody asks.
    ...['Date: Mon, 6 Jan 2020 10:00:00 +0000', 'MIME-Version: 1.0', 'Subject: Lunch'],
    ...['Content-Type: multipart/mixed; boundary=x', '', '--x', '', 'From the train'],
    ...['--x', 'Content-Disposition: attachment; filename=menu.txt', '', 'menu', '--x--', ''],
  ];
  bed.server.deliver('ann@example.org', text.join('\r\n'), 'Drafts');
  const engine = await bed.start();
  const row = await engine.waitForObject<MessageJSON>('Message');
  goOffline(true);
  // With neither the text nor a line to fetch it, the engine cannot upload anything now. It has to
  // remember the cancellation on disk, as SIGKILL leaves it no time to save on the way out.
  await setMoment(engine, row, null);
  await engine.kill('SIGKILL');
  goOffline(false);
  await bed.start();
  await expect.poll(moments, SOON).toEqual(['none']);
}, 100_000);

const inTrash = () =>
  bed.stored<MessageJSON>('Message').some(({ folder }) => folder.role === 'trash');

/** Returns the engine that runs then. */
async function deleteHere(engine: TestEngine, { id }: MessageJSON): Promise<TestEngine> {
  await engine.perform('DestroyDraftTask', { messageIds: [id] });
  await expect.poll(() => bed.onServer('Trash'), SOON).toHaveLength(1);
  return engine;
}

/** On a telephone, until its moment has passed there. */
async function deleteElsewhere(engine: TestEngine): Promise<TestEngine> {
  await bed.otherProgram(async program => {
    await program.mailboxOpen('Drafts');
    await program.messageMove('1:*', 'Trash');
  });
  engine.send({ type: 'wake-workers' });
  await expect.poll(inTrash, SOON).toBe(true);
  // The moment lies one hour ahead and the clock moves by two, so it passes while no engine runs.
  // The next one finds it expired on a draft in the trash.
  await engine.kill();
  await clock.putForward(2 * HOUR);
  const next = await bed.start(undefined, 'sync', clock.env);
  const isOver = () => bed.stored<MessageJSON>('Message')[0]?.metadata[0]?.value?.['expiration'];
  // A missing row or missing metadata gives undefined, which does not pass: the engine must have
  // written null itself.
  await expect.poll(isOver, SOON).toBeNull();
  return next;
}

it.each([
  ['was deleted', deleteHere],
  ['did not leave since it lay there', deleteElsewhere],
])(
  'tells them that a draft stays which %s before it was taken out of the trash',
  async (_, throwAway) => {
    const headers = ['From: ann@example.org', 'To: ben@example.org'];
    bed.server.deliver('ann@example.org', letter('Lunch', { headers }), 'Drafts');
    const first = await bed.start();
    const row = await first.waitForObject<MessageJSON>('Message');
    const moment = Math.floor((Date.now() + HOUR) / 1000);
    await setMoment(first, row, moment);
    await expect.poll(moments, SOON).toEqual([`${moment}`]);
    // One of the two ways ends the first engine and starts another, so from here on only the
    // returned one may be used.
    const engine = await throwAway(first, row);
    await bed.otherProgram(async program => {
      await program.mailboxOpen('Trash');
      await program.messageMove('1:*', 'Drafts');
    });
    // Lists that were made before the deletion are passed over for a while.
    const seen = () => {
      engine.send({ type: 'wake-workers' });
      return moments();
    };
    await expect.poll(seen, { ...SOON, interval: 1000 }).toEqual(['none']);
  },
  160_000,
);
