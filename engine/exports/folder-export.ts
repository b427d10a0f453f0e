import type { MessageSummary, OpenFolder } from '../connection/open-folder';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { FolderReference } from '../model-json';
import { unlessAborted } from '../unless-aborted';
import { readExportNote, writeExportNote } from './export-notes';
import { namedFiles, numberedFiles } from './message-files';

/** Few enough that others get their turn on the connection, many enough for a distant server. */
const MOST_AT_ONCE = 50;
const MOST_BYTES_AT_ONCE = 4_000_000;

export interface ExportCounts {
  readonly exported: number;
  readonly failed: number;
  readonly total: number;
}

export interface ExportOrder {
  readonly taskId: string;
  readonly folder: FolderReference;
  /** Where the files go. */
  readonly outputDir: string;
  /** For a reader that goes by numbers, not for a person. */
  readonly isNumbered: boolean;
  readonly onProgress: (counts: ExportCounts) => void;
}

/**
 * Writes each message of a folder to a file of its own, in the order of their arrival. Goes on where
 * an earlier run was cut off. One message that cannot be had does not stop the others.
 */
export class FolderExport {
  private exported = 0;
  private failed = 0;
  private lastUid = 0;
  private uidValidity = 0;
  private waiting: readonly number[] = [];
  private readonly write: ReturnType<typeof numberedFiles>;

  constructor(
    private readonly engine: Engine,
    private readonly order: ExportOrder,
    private readonly callOff: AbortSignal,
  ) {
    const { taskId, outputDir, isNumbered } = order;
    const note = readExportNote(engine.state, taskId);
    if (note) Object.assign(this, note);
    this.write = isNumbered ? numberedFiles(outputDir) : namedFiles(outputDir, !!note);
  }

  get counts(): ExportCounts {
    const { exported, failed, waiting } = this;
    return { exported, failed, total: exported + failed + waiting.length };
  }

  async toEnd(): Promise<void> {
    const { folder } = this.order;
    this.waiting = await this.onServer(async open => {
      this.uidValidity ||= open.uidValidity;
      return open.uidsFrom(this.lastUid + 1);
    });
    while (this.waiting.length > 0) {
      this.order.onProgress(this.counts);
      const uids = this.waiting.slice(0, MOST_AT_ONCE);
      const there = await this.onServer(open => summariesOf(open, uids));
      for (const group of groupsOf(there)) {
        await this.save(group);
        this.noteDone(group.at(-1)!.uid);
      }
      // Some may have been deleted meanwhile.
      this.noteDone(uids.at(-1)!);
    }
    this.engine.log.write(`${folder.path} was exported: ${JSON.stringify(this.counts)}`);
  }
}
