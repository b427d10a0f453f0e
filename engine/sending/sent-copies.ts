import { setTimeout as pause } from 'node:timers/promises';
import type { Copy } from '../connection/copies';
import type { ImapSession } from '../connection/imap-session';
import type { OpenFolder } from '../connection/open-folder';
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
    const look = () =>
      server.use('task', session => session.inFolder(folder.path, open => copiesOf(open, sent)));
    let found = await look();
    if (found.length === 0) {
      await untilServersCopies;
      found = await look();
    }
    if (found.length > 0 && !sent.isMarked) this.putInPlace(sent, folder, found[0]);
    else await this.addCopy(sent, folder);
    sentMail.copied(sent.taskId);
  }

  private async addCopy(sent: SentMessage, folder: FolderJSON): Promise<void> {
    const { server, store, uploader } = this.engine;
    const { date, draft } = sent;
    if (!draft) return;
    const compose = await composerFor(this.engine, draft);
    const { bytes, digest } = await compose({ body: draft.body, date, showsBcc: true });
    const connection = bytes.length > LARGE ? uploader : server;
    const movedTo = await connection.once('task', session =>
      session.inFolder(folder.path, async open => {
        const former = await copiesOf(open, sent);
        const time = new Date(date * 1000);
        const isStarred = store.message(sent.id)?.starred;
        const flags = ['\\Seen', ...(isStarred ? ['\\Flagged'] : [])];
        const added = await session.append(folder.path, bytes, flags, time);
        const uid = added.uid ?? (await copiesOf(open, sent)).at(-1)?.uid;
        if (uid === undefined) throw new Error('The server does not find the copy it was given');
        this.putInPlace(sent, folder, { uid, digest });
        return this.unlessRefused(this.removeFormer(session, open, folder, former));
      }),
    );
    if (!movedTo) return;
    const removeMoved = server.use('task', session =>
      session.inFolder(movedTo.path, async open => open.remove(uidsOf(await copiesOf(open, sent)))),
    );
    await this.unlessRefused(removeMoved);
  }

  /** What the server keeps stays. To try again would only add one more copy each time. */
  private async unlessRefused<T>(removal: Promise<T>): Promise<T | undefined> {
    try {
      return await removal;
    } catch (error) {
      if (!(error instanceof ServerRefusal)) throw error;
      this.engine.log.write('The server keeps its copy of sent mail', error);
      return undefined;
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

  /**
   * The server's own copies of what recipients got: opened by the user, they would count as read.
   * Returns the folder from which they have to be removed as well.
   */
  private async removeFormer(
    session: ImapSession,
    open: OpenFolder,
    { id: folderId }: FolderJSON,
    copies: readonly Copy[],
  ): Promise<FolderJSON | undefined> {
    const { folders, places, store } = this.engine;
    const uids = uidsOf(copies);
    if (uids.length === 0) return undefined;
    // Removed from the folder alone, they would go on lying among all mail there.
    const trash = session.offers('X-GM-EXT-1') ? folders.withRole('trash') : undefined;
    if (trash) await open.move(uids, trash.path);
    else await open.remove(uids);
    // One may have been ours, from a try that was cut off.
    const former = uids.map(uid => places.at(folderId, uid)).filter(place => place !== undefined);
    store.change('now', change => {
      for (const place of former) places.take(change, place);
    });
    return trash;
  }
}

function copiesOf(open: OpenFolder, { headerMessageId, date }: SentMessage): Promise<Copy[]> {
  return sentCopiesIn(open, headerMessageId, date);
}

function uidsOf(copies: readonly Copy[]): number[] {
  return copies.map(({ uid }) => uid);
}
