import type { ReadingSession } from './connection/reading-session';
import type { ServerConnection } from './connection/server-connection';
import type { LazyDav } from './dav/lazy-dav';
import type { LocalMail } from './local-mail';
import type { EngineLog } from './log';
import type { SmtpLogins } from './sending/smtp-logins';
import type { HostedService } from './tracking/hosted-service';

/** What the parts of a running engine share. Each part takes what it needs from here. */
export interface Engine extends LocalMail {
  readonly configDir: string;
  readonly log: EngineLog;
  readonly dav: LazyDav;
  /** Null when nobody is signed in there. */
  readonly hostedService: HostedService | null;
  /** For what somebody waits for: opened messages, tasks, new mail. Rests in the inbox. */
  readonly server: ServerConnection;
  /** For what nobody waits for. */
  readonly crawler: ServerConnection;
  /** The same for messages by the hundred: it has a thread of its own, which takes a moment to start. */
  readonly bulkReader: ServerConnection<ReadingSession>;
  /** For large files, which would keep everything else waiting. Open only while there are some. */
  readonly downloader: ServerConnection;
  /** The same for large messages that go up: attachments can be opened meanwhile. */
  readonly uploader: ServerConnection;
  readonly smtpLogins: SmtpLogins;
  /** Resolves when every folder has been looked at: messages moved elsewhere have been found again. */
  readonly findMoved: () => Promise<void>;
  /** Resolves when threads and messages show their folders as these are now. */
  readonly refreshCopies: () => Promise<void>;
}
