import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Engine } from '../engine';
import type { TaskJSON } from '../model-json';
import { Deliveries, NOBODY_KNOWS } from '../sending/deliveries';
import { SentMail } from '../sending/sent-mail';
import { StateFile } from '../state-file';
import { stateTables } from '../state-tables';
import { isStillNews } from './change-news';

let folder: string;
let state: StateFile;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'drovan-'));
  state = await StateFile.open(join(folder, 'a.state'), stateTables);
});
afterEach(() => {
  state.close();
  rmSync(folder, { recursive: true });
});

it.each([
  ['has got', { outcome: 'reached', answer: '' }, true],
  ['may have got', { outcome: 'refused', answer: NOBODY_KNOWS }, true],
  ['has certainly not got', { outcome: 'refused', answer: 'No such guest' }, false],
] as const)('tells of an undo if a guest %s the letter about the change', (_, end, isNews) => {
  new Deliveries(state, 'moved-letter').note([{ address: 'ben@example.org', date: 1, ...end }]);
  const database = { get: () => ({ isTakenBack: 1 }) };
  const engine = { account: {}, sentMail: new SentMail(state), state, store: { database } };
  const tells = (task: object) => isStillNews(engine as unknown as Engine, task as TaskJSON);
  expect(tells({ id: 'undo-letter', undoneTaskId: 'moved' })).toBe(isNews);
  // The others have to hear of the change, too, before they hear of its undo.
  expect(tells({ id: 'moved-letter' })).toBe(isNews);
});
