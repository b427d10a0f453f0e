import { setTimeout as pause } from 'node:timers/promises';
import type { ImapSession } from '../connection/imap-session';
import type { OpenFolder } from '../connection/open-folder';
import { composerFor } from '../drafts/composed';
import type { Engine } from '../engine';
import type { FolderJSON } from '../model-json';
import { forEachOwed, OwedWork } from '../owed-work';
import { copiesIn, type SentHeaders } from './sent-folder';
import type { SentMessage } from './sent-mail';
import { showSent } from './sent-row';

/** A server that keeps a copy itself may need a moment for it, and a second one would stay. */
const UNTIL_SERVERS_COPY = 2000;
/** Above this the connection for tasks would be busy for too long. */
const LARGE = 1_000_000;

/** Brings copies of what was sent to the folder for sent mail. */
export class SentCopies extends OwedWork {
  constructor(private readonly engine: Engine) {
    const { log, sentMail } = engine;
    super('Sent mail could not be copied to its folder', log, () => this.copyAll());
    sentMail.onChange = () => this.start();
  }

  /** At the start: the database may have been deleted before the server had the copy. */
  restore(): void {
    const { sentMail, store } = this.engine;
    for (const sent of sentMail.withoutCopy()) {
      if (!store.message(sent.id))
        store.change('now', change => showSent(change, this.engine, sent));
    }
    this.start();
  }

  private async copyAll(): Promise<undefined> {
    const { folders, sentMail } = this.engine;
    const waiting = sentMail.withoutCopy();
    if (waiting.length === 0) return;
    const folder = folders.withRole('sent');
    if (!folder) throw new Error('There is no folder for sent mail');
    await forEachOwed(waiting, sent => this.copy(sent, folder));
  }

  private async copy(sent: SentMessage, folder: FolderJSON): Promise<void> {
    const { downloader, server, sentMail } = this.engine;
    const { date, draft, isMarked, taskId } = sent;
    if (!draft) return;
    const headers: SentHeaders = { hMsgId: draft.hMsgId, date };
    const find = () =>
      server.use('task', session => session.inFolder(folder.path, open => copiesIn(open, headers)));
    if (!isMarked && (await find()).length === 0) await pause(UNTIL_SERVERS_COPY);

    const compose = await composerFor(this.engine, draft);
    const { bytes } = await compose({ body: draft.body, date, showsBcc: true });
    const connection = bytes.length > LARGE ? downloader : server;
    const movedTo = await connection.once('task', session =>
      session.inFolder(folder.path, async open => {
        const found = await copiesIn(open, headers);
        const append = () => session.append(folder.path, bytes, ['\\Seen'], new Date(date * 1000));
        const known = isMarked ? undefined : found[0];
        const uid = known ?? (await append()).uid ?? (await copiesIn(open, headers)).at(-1);
        if (uid === undefined) throw new Error('The server does not find the copy it was given');
        this.putInPlace(sent, folder, uid);
        return isMarked ? this.removeMarked(session, open, found) : undefined;
      }),
    );
    if (movedTo) {
      await server.use('task', session =>
        session.inFolder(movedTo.path, async open => open.remove(await copiesIn(open, headers))),
      );
    }
    sentMail.copied(taskId);
  }

  private putInPlace(sent: SentMessage, { id: folderId }: FolderJSON, uid: number): void {
    const { places, store } = this.engine;
    store.change('now', change => {
      showSent(change, this.engine, sent);
      const message = change.message(sent.id);
      if (!message) return;
      const { starred } = message;
      places.put(change, { folderId, uid, messageId: sent.id, unread: false, starred });
    });
  }

  /**
   * The server's own copies of what recipients got: opened by the user, they would count as read.
   * Returns the folder from which they have to be removed as well.
   */
  private async removeMarked(
    session: ImapSession,
    open: OpenFolder,
    uids: readonly number[],
  ): Promise<FolderJSON | undefined> {
    const trash = this.engine.folders.withRole('trash');
    if (uids.length === 0) return undefined;
    if (!trash || !session.offers('X-GM-EXT-1')) {
      await open.remove(uids);
      return undefined;
    }
    // Removed from the folder alone, they would go on lying among all mail.
    await open.move(uids, trash.path);
    return trash;
  }
}
