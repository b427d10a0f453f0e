/*
 * Gives the reader the same servers that this class ends.
 */
import type { Engine } from '../engine';
import { DavReader } from './dav-reader';
import { DavServers } from './dav-servers';
import { restoreLocalCards } from './local-book';

/** An account's calendars, tasks and contacts on its CalDAV and CardDAV servers. */
export class Dav {
  readonly servers: DavServers;
  readonly reader: DavReader;

  constructor(private readonly engine: Engine) {
    this.servers = new DavServers(engine);
    this.reader = new DavReader(engine, this.servers);
  }

  async start(): Promise<void> {
    // Awaited, so the reader starts only after the local cards are restored, and not at all when
    // that fails.
    await restoreLocalCards(this.engine);
    this.reader.start();
  }

  end(): void {
    // The reader ends before the servers it was given.
    this.reader.end();
    this.servers.end();
  }
}
