import type { PrepareUnload } from '../../app/src/platform/host-page';
import { hostChannels } from '../messages/channels';
import type { MainProcess } from './main-process';

/**
 * Keeps the page until the main process lets it go. Chromium would unload it at once, and nothing
 * that a page then still sends arrives; so it refuses, and is asked again by message while it is
 * fully alive.
 */
export class UnloadGate {
  private callbacks: readonly PrepareUnload[] = [];
  private isOpen = false;

  constructor(main: MainProcess) {
    addEventListener('beforeunload', event => {
      if (!this.isOpen) event.preventDefault();
    });
    main.on(hostChannels.prepareUnload, async request => {
      await this.prepare();
      main.send(hostChannels.unloadReady, [request]);
    });
    main.on(hostChannels.letGo, () => {
      this.isOpen = true;
      main.send(hostChannels.lettingGo, []);
    });
  }

  add(callback: PrepareUnload): () => void {
    this.callbacks = [...this.callbacks, callback];
    return () => {
      this.callbacks = this.callbacks.filter(other => other !== callback);
    };
  }

  /** Resolves when every callback has nothing left to do. */
  private async prepare() {
    await Promise.all(
      this.callbacks.map(callback => new Promise<void>(done => askSafely(callback, done))),
    );
  }
}

/** A callback that fails must not keep the window open for ever. */
function askSafely(callback: PrepareUnload, done: () => void) {
  try {
    if (callback(done) !== false) done();
  } catch (error) {
    reportError(error);
    done();
  }
}
