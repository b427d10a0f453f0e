import { copiesIn, type Copy } from '../connection/copies';
import type { OpenFolder } from '../connection/open-folder';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { removeCopies } from './gmail-drafts';
import type { RemovedDraft } from './stored-drafts';
import { removeUnusedFiles } from './unused-files';

/** A server can have a bad moment. What it has refused so often stays there. */
const MOST_REFUSALS = 4;

/** Takes away from the server what is left there of drafts that were sent or deleted here. */
export class DraftRemovals {
  /** By Message-ID: how often the server has kept a draft that is to go. */
  private readonly refusals = new Map<string, number>();

  constructor(private readonly engine: Engine) {}

  /** Returns the numbers of those that lay in the drafts folder. */
  async remove(removed: RemovedDraft): Promise<ReadonlySet<number>> {
    const { folders, log, server } = this.engine;
    const { copies, headerMessageId } = removed;
    let refusal: ServerRefusal | undefined;
    const draftsPath = folders.withRole('drafts')?.path;
    const paths = new Set([...copies.map(({ path }) => path), ...(draftsPath ? [draftsPath] : [])]);
    const fromDrafts = new Set<number>();
    for (const path of paths) {
      const work = server.use('task', async session => {
        const uids = await session.inFolder(path, async open => {
          const isThere = (copy: { path: string; uidValidity: number }) =>
            copy.path === path && copy.uidValidity === open.uidValidity;
          const known = copies.filter(isThere).map(({ uid }) => uid);
          const further = path === draftsPath ? await this.furtherCopies(open, removed) : [];
          const uids = new Set([...known, ...further.map(({ uid }) => uid)]);
          if (path === draftsPath) uids.forEach(uid => fromDrafts.add(uid));
          const told = removed.isThrownAway && further.findLast(copy => copy.plannedSending);
          if (told && (await this.throwAway(open, told))) uids.delete(told.uid);
          return [...uids];
        });
        await removeCopies(this.engine, session, path, uids);
      });
      await work.catch((error: unknown) => {
        if (!(error instanceof ServerRefusal)) throw error;
        log.write('The server keeps its copy of a draft', error);
        refusal = error;
      });
    }
    // That says nothing of the draft, which would come back as one that has not left.
    if (refusal?.isPassing) throw refusal;
    const refusals = (this.refusals.get(headerMessageId) ?? 0) + 1;
    if (refusal && !refusal.isForWantOfRights && refusals < MOST_REFUSALS) {
      this.refusals.set(headerMessageId, refusals);
      throw refusal;
    }
    return fromDrafts;
  }

  /** The server has nothing left of it, or keeps that for good. `fromDrafts`: what `remove` has returned. */
  async forget(removed: RemovedDraft, fromDrafts: ReadonlySet<number>): Promise<void> {
    const { drafts } = this.engine;
    this.refusals.delete(removed.headerMessageId);
    if (removed.keepsFiles) drafts.keepFiles(removed);
    else await removeUnusedFiles(this.engine, removed);
    drafts.forgetRemoved(removed, fromDrafts);
  }

  /**
   * A device that is to send the draft, and may be asleep, looks for it in the trash. Gone altogether, it would
   * count as lost there. Returns whether the copy has left the folder.
   */
  private async throwAway(open: OpenFolder, { uid }: Copy): Promise<boolean> {
    const { folders, log } = this.engine;
    const trash = folders.withRole('trash');
    if (!trash || trash.path === open.path) return false;
    try {
      if (open.canMove) await open.move([uid], trash.path);
      else await open.copy([uid], trash.path);
      return open.canMove;
    } catch (error) {
      if (!(error instanceof ServerRefusal)) throw error;
      log.write('The server does not put a scheduled draft into the trash', error);
      return false;
    }
  }

  /** Found by Message-ID. Another program may keep a text of its own under the same one. */
  private async furtherCopies(
    open: OpenFolder,
    { headerMessageId, copies, digests }: RemovedDraft,
  ): Promise<Copy[]> {
    const found = await copiesIn(open, headerMessageId);
    const isUnknown = copies.length === 0 && digests.length === 0;
    return found.filter(({ digest }) => isUnknown || digests.includes(digest));
  }
}
