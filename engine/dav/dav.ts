import type { Engine } from '../engine';
import { DavReader } from './dav-reader';
import { DavServers } from './dav-servers';

/** An account's calendars, tasks and contacts on its CalDAV and CardDAV servers. */
export class Dav {
  readonly servers: DavServers;
  readonly reader: DavReader;

  constructor(engine: Engine) {
    this.servers = new DavServers(engine);
    this.reader = new DavReader(engine, this.servers);
  }

  end(): void {
    this.reader.end();
    this.servers.end();
  }
}
