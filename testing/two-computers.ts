import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest';
import type { MessageJSON } from '../engine/model-json';
import { engineAccount, startEngine, type TestEngine } from './engine';
import { letter, type EngineBed } from './engine-bed';
import { SettableClock } from './settable-clock';

export const WITHIN_UPLOAD = { timeout: 20_000, interval: 300 };
export const MINUTE = 60_000;
/** In seconds, beyond all tests. */
export const LATER = 4e9;

/** Of the other computer. */
let clock: SettableClock;
beforeAll(async () => void (clock = await SettableClock.make()));
afterAll(() => clock.remove());

/** Two computers with the same account, whose clocks differ by ten minutes. */
export function twoComputers(bed: EngineBed) {
  let otherConfigDir: string;
  let other: TestEngine | undefined;

  beforeEach(async () => {
    await clock.putForward(10 * MINUTE);
    otherConfigDir = await mkdtemp(join(tmpdir(), 'drovan-'));
  });
  afterEach(async () => {
    await other?.kill('SIGKILL');
    await rm(otherConfigDir, { recursive: true });
  });

  async function start(): Promise<[TestEngine, TestEngine]> {
    const options = { configDir: otherConfigDir, account: engineAccount(bed.server) };
    other = await startEngine({ ...options, env: clock.env });
    return [await bed.start(), other];
  }

  const setMoment = (computer: TestEngine, { id }: MessageJSON, value: object, fields = {}) =>
    computer.perform('SyncbackMetadataTask', {
      ...{ modelId: id, modelClassName: 'message', pluginId: 'send-later', value },
      ...fields,
    });

  /** The draft with its text, once a computer knows what others have decided about it. */
  async function readMoment(computer: TestEngine, expiration: number | null): Promise<MessageJSON> {
    const known = () => {
      computer.send({ type: 'wake-workers' });
      const rows = computer.lines
        .filter(({ modelClass }) => modelClass === 'Message')
        .flatMap(({ modelJSONs }) => modelJSONs as MessageJSON[]);
      return rows.at(-1)?.metadata[0]?.value?.['expiration'];
    };
    await expect.poll(known, WITHIN_UPLOAD).toBe(expiration);
    const { id } = await computer.waitForObject<MessageJSON>('Message');
    const from = computer.lines.length;
    computer.send({ type: 'need-bodies', ids: [id] });
    const isText = (line: (typeof computer.lines)[number]) =>
      computer.lines.indexOf(line) >= from && line.modelJSONs.some(({ body }) => body);
    return (await computer.waitFor(isText)).modelJSONs[0] as MessageJSON;
  }

  /** A draft that the computers are to send at the same time, as each of them has it. */
  async function schedule(first: TestEngine, ...others: readonly TestEngine[]) {
    const headers = ['From: ann@example.org', 'To: ben@example.org'];
    bed.server.deliver('ann@example.org', letter('Lunch', { headers }), 'Drafts');
    const row = await first.waitForObject<MessageJSON>('Message');
    // Nobody can write on without having seen the text.
    first.send({ type: 'need-bodies', ids: [row.id] });
    await first.waitForObject('Message', message => message.body !== undefined);
    await setMoment(first, row, { expiration: LATER });
    const drafts = [{ ...row, body: 'Hello Ann' }];
    for (const computer of others) {
      const draft = await readMoment(computer, LATER);
      await setMoment(computer, draft, { expiration: LATER });
      drafts.push(draft as (typeof drafts)[number]);
    }
    return drafts;
  }

  /** The first computer is at it, and does not come back. */
  async function afterLongWait(computer: TestEngine, draft: object | undefined) {
    const task = computer.queue('SendDraftTask', { draft });
    await computer.waitForObject('Task', ({ id }) => id === task);
    const received = bed.server.received.length;
    // Time enough to send it.
    await new Promise(resolve => setTimeout(resolve, 2000));
    expect(bed.server.received).toHaveLength(received);
    await clock.putForward(31 * MINUTE);
    return computer.endOf(task);
  }

  return { start, setMoment, readMoment, schedule, afterLongWait };
}
