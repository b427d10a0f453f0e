import {
  askHost,
  onHostNews,
  tellHost,
  type EngineEnd,
  type EngineLineName,
  type EngineOptions,
} from './host-requests';

/** Time for lines that were still under way when the engine ended. */
const LATE_LINES_MS = 10_000;

export interface SyncEngineListener {
  /** Complete lines of its output, in order; `first` names the first of them. */
  onLines(lines: readonly string[], first: EngineLineName): void;
  /** Exactly once. */
  onEnd(end: EngineEnd): void;
}

export interface SyncEngine {
  send(message: object): void;
  kill(): void;
  attachToXcode(): void;
}

/** Has the main process run an engine for this window until it is killed or ends by itself. */
export function startSyncEngine(options: EngineOptions, listener: SyncEngineListener): SyncEngine {
  // What the engine says can arrive ahead of its number; awaiting that keeps the order.
  const number = askHost('engine:start', options).catch((error: Error) => {
    finish({ code: -1, signal: null, error });
    return null;
  });
  const subscriptions = [
    onHostNews('engine:deltas', async (run, lines, first) => {
      if (run === (await number)) listener.onLines(lines, { run, number: first });
    }),
    onHostNews('engine:close', async (run, end) => {
      if (run === (await number)) finish(end);
    }),
  ];
  const finish = (end: EngineEnd) => {
    setTimeout(() => subscriptions.forEach(unsubscribe => unsubscribe()), LATE_LINES_MS);
    listener.onEnd(end);
  };

  const whenStarted = async (act: (run: number) => void) => {
    const run = await number;
    if (run !== null) act(run);
  };
  return {
    send: message => void whenStarted(run => tellHost('engine:send', run, message)),
    kill: () => void whenStarted(run => tellHost('engine:kill', run)),
    attachToXcode: () => void whenStarted(run => tellHost('engine:attach-to-xcode', run)),
  };
}
