/*
 * Joins the link to the main process, the unload gate and a store of kept objects into the one
 * frozen object that page scripts call. Most calls go straight to the link. `state` is a local
 * copy that each state message replaces whole.
 */
import type { HostState, PageHost, WindowState } from '../../app/src/platform/host-page';
import { hostChannels } from '../messages/channels';
import type { PageBoot } from '../messages/addresses';
import { MainProcess } from './main-process';
import { UnloadGate } from './unload-gate';

/** Builds what the page sees of the host, and asks for the facts of this page load. */
export function createPageHost(): PageHost {
  const main = new MainProcess();
  // Answered synchronously, so `state` has its value before anyone can read it.
  const first = main.boot() as PageBoot;
  main.connect();
  let state = first.state;
  main.on(hostChannels.state, next => (state = next as HostState));
  main.on(hostChannels.ping, () => main.send(hostChannels.pong, []));
  const gate = new UnloadGate(main);
  const kept = new KeptObjects();

  return Object.freeze({
    boot: first.boot,
    // A getter, since a plain property of the frozen object would stay at the first state for
    // ever.
    get state() {
      return state;
    },
    send: (channel, ...args) => main.send(channel, args),
    sendSync: (channel, ...args) => main.sendSync(channel, args),
    invoke: (channel, ...args) => main.invoke(channel, args),
    on: (channel, listener) => main.on(channel, listener),
    async pathOfFile(file) {
      return kept.during(file, key =>
        main.invoke(hostChannels.pathOfFile, [key]),
      ) as Promise<string>;
    },
    async fileAt(path) {
      // Never joins the document; it only serves to receive the file under its key.
      const input = document.createElement('input');
      input.type = 'file';
      await kept.during(input, key => main.invoke('files:fill-input', [path, key]));
      return input.files![0]!;
    },
    kept: (key: number) => kept.get(key),
    edit: command => main.send(hostChannels.edit, [command]),
    onPrepareUnload: callback => gate.add(callback),
    expectWindowState(change: Partial<WindowState>) {
      // Changes the local copy alone, until the next state message replaces it.
      state = { ...state, window: { ...state.window, ...change } };
    },
  } satisfies PageHost & { kept(key: number): object | undefined });
}

/** Files and inputs that the main process is just dealing with, by a number that it can name. */
class KeptObjects {
  private readonly objects = new Map<number, object>();
  private lastKey = 0;

  get(key: number): object | undefined {
    return this.objects.get(key);
  }

  /**
   * The `await` matters: returning the bare promise would run `finally` at once and drop the
   * object while the main process still needs its key.
   */
  async during<Result>(object: object, ask: (key: number) => Promise<Result>): Promise<Result> {
    const key = ++this.lastKey;
    this.objects.set(key, object);
    try {
      return await ask(key);
    } finally {
      this.objects.delete(key);
    }
  }
}
