import type { HostState, PageHost, WindowState } from '../../app/src/platform/host-page';
import { hostChannels } from '../messages/channels';
import type { PageBoot } from '../messages/addresses';
import { MainProcess } from './main-process';
import { UnloadGate } from './unload-gate';

/** Builds what the page sees of the host, and asks for the facts of this page load. */
export function createPageHost(): PageHost {
  const main = new MainProcess();
  const first = main.boot() as PageBoot;
  main.connect();
  let state = first.state;
  main.on(hostChannels.state, next => (state = next as HostState));
  main.on(hostChannels.ping, () => main.send(hostChannels.pong, []));
  const gate = new UnloadGate(main);
  const files = new KeptFiles();

  return Object.freeze({
    boot: first.boot,
    get state() {
      return state;
    },
    send: (channel, ...args) => main.send(channel, args),
    sendSync: (channel, ...args) => main.sendSync(channel, args),
    invoke: (channel, ...args) => main.invoke(channel, args),
    on: (channel, listener) => main.on(channel, listener),
    async pathOfFile(file) {
      const key = files.keep(file);
      try {
        return (await main.invoke(hostChannels.pathOfFile, [key])) as string;
      } finally {
        files.forget(key);
      }
    },
    keptFile: (key: number) => files.get(key),
    edit: command => main.send(hostChannels.edit, [command]),
    onPrepareUnload: callback => gate.add(callback),
    expectWindowState(change: Partial<WindowState>) {
      state = { ...state, window: { ...state.window, ...change } };
    },
  } satisfies PageHost & { keptFile(key: number): File | undefined });
}

/** Files whose paths the main process is just looking up, by a number that it can name. */
class KeptFiles {
  private readonly files = new Map<number, File>();
  private lastKey = 0;

  keep(file: File): number {
    this.files.set(++this.lastKey, file);
    return this.lastKey;
  }

  get(key: number): File | undefined {
    return this.files.get(key);
  }

  forget(key: number) {
    this.files.delete(key);
  }
}
