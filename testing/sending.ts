import type { MessageJSON } from '../engine/model-json';
import type { TestEngine } from './engine';
import type { EngineBed } from './engine-bed';

export const annId = 'annexampleorg';
export const SOON = { timeout: 9000 };
export const UPLOADED = { timeout: 20_000 };

/** An engine that knows the account's folders. */
export async function ready(bed: EngineBed): Promise<TestEngine> {
  const engine = await bed.start();
  await engine.waitForObject('Folder');
  return engine;
}

export async function saveAndSend(engine: TestEngine, draft: object, fields: object = {}) {
  await engine.perform('SyncbackDraftTask', { draft });
  return engine.queue('SendDraftTask', { draft, ...fields });
}

export const stored = (bed: EngineBed) => bed.stored<MessageJSON>('Message');
export const inFolder = async (bed: EngineBed, name: string) =>
  (await bed.onServer(name)).map(({ subject }) => subject);
export const recipients = (bed: EngineBed) => bed.server.received.map(({ to }) => to);
