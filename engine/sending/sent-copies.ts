import { setTimeout as pause } from 'node:timers/promises';
import type { Copy } from '../connection/copies';
import type { ImapSession } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import { composerFor } from '../drafts/composed';
import type { Engine } from '../engine';
import { linkCopy } from '../mail/link-copy';
import type { FolderJSON } from '../model-json';
import { OwedMessages } from '../owed-messages';
import { sentCopiesIn } from './sent-folder';
import type { SentMessage } from './sent-mail';
import { showSent } from './sent-row';

/** A server that keeps a copy itself may need a moment for it, and a second one would stay. */
const UNTIL_SERVERS_COPY = 2000;
/** There may be none at all before the person has named one. */
const UNTIL_FOLDER_IS_KNOWN = 10_000;
/** Above this the connection for tasks would be busy for too long. */
const LARGE = 1_000_000;

/** Brings copies of what was sent to the folder for sent mail. */
export class SentCopies extends OwedMessages {
  constructor(private readonly engine: Engine) {
    const { log, sentMail } = engine;
    super('Sent mail could not be copied to its folder', log, () => this.copyAll());
    sentMail.onChange = () => this.start();
    sentMail.bringCopies = () => this.whenTried();
  }

  /** At the start: the database may have been deleted, or may have lost its last changes. */
  restore(): void {
    const { sentMail, store } = this.engine;
    for (const sent of sentMail.withoutCopy()) {
      if (store.message(sent.id)?.draft === false) continue;
      store.change('now', change => showSent(change, this.engine, sent));
    }
    this.start();
  }

  private async copyAll(): Promise<number | undefined> {
    const { folders, sentMail } = this.engine;
    const waiting = sentMail.withoutCopy();
    this.noteOwed(waiting.map(({ taskId }) => taskId));
    if (waiting.length === 0) return undefined;
    const folder = folders.withRole('sent');
    if (!folder) return UNTIL_FOLDER_IS_KNOWN;
    const untilServersCopies = pause(UNTIL_SERVERS_COPY);
    await this.doEach(
      waiting,
      ({ taskId }) => taskId,
      sent => this.bring(sent.taskId, this.copy(sent, folder, untilServersCopies)),
    );
    return undefined;
  }

  private async copy(
    sent: SentMessage,
    folder: FolderJSON,
    untilServersCopies: Promise<void>,
  ): Promise<void> {
    const { server, sentMail } = this.engine;
    let copies: readonly Copy[] = await server.use('task', session =>
      copiesIn(session, folder, sent),
    );
    if (copies.length === 0) await untilServersCopies;
    if (copies.length === 0 || sent.isMarked) copies = await this.addCopy(sent, folder);
    const copy = copies.at(-1);
    if (!copy) throw new Error('The server does not find the copy it was given');
    this.putInPlace(sent, folder, copy);
    sentMail.copied(sent.taskId);
  }

  /** Returns what lies in the folder then. A try that is cut off at any point is finished by the next one. */
  private async addCopy(sent: SentMessage, folder: FolderJSON): Promise<readonly Copy[]> {
    const { server, store, uploader } = this.engine;
    const { date, draft, isMarked } = sent;
    if (!draft) return [];
    const compose = await composerFor(this.engine, draft);
    const { bytes } = await compose({ body: draft.body, date, showsBcc: true });
    const connection = bytes.length > LARGE ? uploader : server;
    return connection.once('task', async session => {
      const isStarred = store.message(sent.id)?.starred;
      const flags = ['\\Seen', ...(isStarred ? ['\\Flagged'] : [])];
      const append = () => session.append(folder.path, bytes, flags, new Date(date * 1000));
      const former = await copiesIn(session, folder, sent);
      // The server's own copy has come by now.
      if (former.length > 0 && !isMarked) return former;
      if (former.length > 0) {
        // Not before ours is there: a server that is full would refuse it.
        await append();
        await this.unlessRefused(this.removeMarked(session, folder, sent, former));
        const left = await copiesIn(session, folder, sent);
        // Gmail takes ours for the same message as its own, which has just gone.
        if (left.length > 0) return left;
      } else if (isMarked) {
        // Where a try was cut off, Gmail would get its own copy back from there.
        await this.unlessRefused(this.removeMarked(session, folder, sent, []));
      }
      await append();
      return copiesIn(session, folder, sent);
    });
  }

  /** What the server keeps stays. To try again would only add one more copy each time. */
  private async unlessRefused(removal: Promise<void>): Promise<void> {
    try {
      await removal;
    } catch (error) {
      if (!(error instanceof ServerRefusal) || error.isPassing) throw error;
      this.engine.log.write('The server keeps its copy of sent mail', error);
    }
  }

  private putInPlace(
    sent: SentMessage,
    folder: FolderJSON,
    { uid, digest }: Pick<Copy, 'uid' | 'digest'>,
  ): void {
    const { folders, places, store } = this.engine;
    const { id: messageId } = sent;
    // It may have got another name while this waited for the connection.
    const { id: folderId } = folders.current(folder.id) ?? folder;
    store.change('now', change => {
      showSent(change, this.engine, sent);
      const message = change.message(messageId);
      if (!message) return;
      const { starred } = message;
      linkCopy(change, places, { folderId, uid, messageId, unread: false, starred }, digest);
    });
  }

  /** The server's own copies of what recipients got: opened by the user, they would count as read. */
  private async removeMarked(
    session: ImapSession,
    folder: FolderJSON,
    sent: SentMessage,
    copies: readonly Copy[],
  ): Promise<void> {
    // Removed from the folder alone, they would go on lying among all mail there.
    const trash = session.offers('X-GM-EXT-1') && this.engine.folders.withRole('trash');
    if (!trash) return session.inFolder(folder.path, open => open.remove(uidsOf(copies)));
    if (copies.length > 0) {
      await session.inFolder(folder.path, open => open.move(uidsOf(copies), trash.path));
    }
    const inTrash = await copiesIn(session, trash, sent);
    await session.inFolder(trash.path, open => open.remove(uidsOf(inTrash)));
  }
}

function copiesIn(
  session: ImapSession,
  { path }: FolderJSON,
  { headerMessageId, date }: SentMessage,
): Promise<Copy[]> {
  return session.inFolder(path, open => sentCopiesIn(open, headerMessageId, date));
}

function uidsOf(copies: readonly Copy[]): number[] {
  return copies.map(({ uid }) => uid);
}
