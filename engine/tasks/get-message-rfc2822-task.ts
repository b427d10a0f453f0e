import { ConnectionLost } from '../connection/server-connection';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { TaskJSON } from '../model-json';
import { unlessAborted } from '../unless-aborted';
import { writeWholeFile } from '../whole-file';
import type { TaskWork } from './task-work';

interface GetMessageRFC2822Task extends TaskJSON {
  readonly messageId: string;
  readonly filepath: string;
}

/** Somebody sits before the screen and waits: without a connection they had better hear of it. */
const PATIENCE = 30_000;

/** Writes a message as the server has it to a file. Where it fails there is no new file. */
export const getMessageRfc2822Task: TaskWork<GetMessageRFC2822Task, null> = {
  lane: 'sources',

  prepare: () => null,

  changeLocally() {
    // The mail stays as it is.
  },

  async changeServer(task, _notes, engine, _isRepeat, callOff) {
    const waiting = new Waiting();
    const signal = AbortSignal.any([callOff, waiting.signal]);
    const save = async () => {
      if (await saveFromServer(task, engine, waiting, signal)) return;
      // Another program may have moved it.
      await engine.findMoved();
      if (await saveFromServer(task, engine, waiting, signal)) return;
      throw new KeyedError('failed', 'The message is no longer on the server.');
    };
    try {
      await unlessAborted(save(), signal);
    } catch (error) {
      throw error instanceof ConnectionLost ? noConnection(error) : error;
    } finally {
      waiting.end();
    }
  },
};

function noConnection(cause?: unknown): KeyedError {
  return new KeyedError('ErrorConnection', 'There is no connection to the server.', { cause });
}

/** Gives up after a while in which nothing was done. */
class Waiting {
  private readonly controller = new AbortController();
  private timer: NodeJS.Timeout | undefined;

  constructor() {
    this.begin();
  }

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  begin(): void {
    this.end();
    this.timer = setTimeout(() => this.controller.abort(noConnection()), PATIENCE);
  }

  end(): void {
    clearTimeout(this.timer);
  }
}

/** False when the message is not where it was last seen. */
async function saveFromServer(
  { messageId, filepath }: GetMessageRFC2822Task,
  { places, folders, crawler, store }: Engine,
  waiting: Waiting,
  signal: AbortSignal,
): Promise<boolean> {
  const [place] = places.of(messageId);
  const folder = place && folders.get(place.folderId);
  if (!folder) return false;
  return crawler.use('reading', session =>
    session.inFolder(folder.path, async open => {
      signal.throwIfAborted();
      if (!folders.isSame(folder.id, open)) return false;
      waiting.end();
      try {
        const content = await open.download(place.uid);
        if (content) await writeWholeFile(filepath, content);
        else store.change('now', change => places.take(change, place));
        return content !== null;
      } finally {
        waiting.begin();
      }
    }),
  );
}
