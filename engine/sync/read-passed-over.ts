import type { Engine } from '../engine';
import type { FolderJSON } from '../model-json';
import { firstNewUid } from './first-sight';
import { forgetPassedOver, takeDue } from './passed-over';
import { stateOf, takeInSlowly } from './reading';

/**
 * Gives messages that could not be read another chance, each by itself: the server may hang up again, and that
 * must keep nobody from the rest of their mail.
 */
export async function readPassedOver(engine: Engine): Promise<void> {
  for (let due = takeDue(engine); due; due = takeDue(engine)) {
    const folder = engine.folders.get(due.folderId);
    if (!folder) continue;
    const listing = await list(engine, folder, due.uid);
    // Before it is taken in, since that may fail as it did before.
    forgetPassedOver(engine, due);
    await takeInSlowly({ ...background(engine), folder }, listing);
  }
}

function list(engine: Engine, folder: FolderJSON, uid: number) {
  const reading = { ...background(engine), folder };
  return reading.connection.once(reading.urgency, session =>
    session.inFolder(folder.path, async open => {
      const state = stateOf(reading, open);
      const summaries = await open.listed([uid]);
      return { state, summaries, firstNewUid: firstNewUid(engine.state, open) };
    }),
  );
}

function background(engine: Engine) {
  return { engine, connection: engine.crawler, urgency: 'background' } as const;
}
