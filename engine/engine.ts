import type { Account } from './account';
import type { ServerConnection } from './connection/server-connection';
import type { Folders } from './folders/folders';
import type { ObjectIds } from './ids';
import type { EngineLog } from './log';
import type { MailStore } from './mail/mail-store';
import type { Places } from './mail/places';
import type { Wishes } from './mail/wishes';
import type { StoredMetadata } from './metadata/stored-metadata';
import type { StateFile } from './state-file';

/** What the parts of a running engine share. Each part takes what it needs from here. */
export interface Engine {
  readonly configDir: string;
  readonly account: Account;
  readonly ids: ObjectIds;
  readonly log: EngineLog;
  readonly state: StateFile;
  readonly metadata: StoredMetadata;
  readonly store: MailStore;
  readonly folders: Folders;
  readonly places: Places;
  readonly wishes: Wishes;
  /** For what somebody waits for: opened messages, tasks, new mail. Rests in the inbox. */
  readonly server: ServerConnection;
  /** For reading the whole mailbox. */
  readonly crawler: ServerConnection;
  /** For large files, which would keep everything else waiting. Open only while there are some. */
  readonly downloader: ServerConnection;
}
