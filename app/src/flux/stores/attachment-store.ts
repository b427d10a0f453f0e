import { QuenbyStore } from '../../global/quenby-store';
import { isBrowser } from '../../platform/current-platform';
import { browserPreviewKind } from '../../services/preview-kind';
import { Actions } from '../actions';
import type { File } from '../models/file';
import { makeCacheFolder } from './attachments/attachment-cache';
import type { AttachmentFiles } from './attachments/attachment-files';
import { attachFromDisk, desktopFiles } from './attachments/desktop-files';
import { changeFiles, filesArrive } from './attachments/draft-files';
import { attachFromBrowser, attachFromPage, hostedFiles } from './attachments/hosted-files';

interface PickedFile {
  readonly headerMessageId: string;
  readonly blob: Blob;
  readonly inline?: boolean;
  readonly onCreated?: (file: File) => void;
}

/**
 * Opens, shows and saves attachments, and adds them to drafts. The sync engines fetch them into the cache
 * where it looks for them, by themselves; what somebody looks at comes first.
 */
class AttachmentStoreClass extends QuenbyStore {
  private readonly files: AttachmentFiles = isBrowser() ? hostedFiles : desktopFiles;

  constructor() {
    super();
    this.listenTo(Actions.fetchFile, file => this.files.fetch(file));
    this.listenTo(Actions.fetchAndOpenFile, file => void this.open(file));
    this.listenTo(Actions.fetchAndPreviewFile, file => {
      if (this.canPreviewFile(file)) void this.files.preview(file);
    });
    this.listenTo(Actions.fetchAndSaveFile, file => void this.files.save(file));
    this.listenTo(Actions.fetchAndSaveAllFiles, files => void this.files.saveAll(files));
    this.listenTo(Actions.selectAttachment, ({ headerMessageId }) => {
      needDraft(headerMessageId);
      void this.files.select(headerMessageId);
    });
    this.listenTo(Actions.addAttachment, ({ filePath, ...attachment }) => {
      needDraft(attachment.headerMessageId);
      const attachAt = isBrowser() ? attachFromPage : attachFromDisk;
      void attachAt({ ...attachment, source: filePath });
    });
    this.listenTo(Actions.removeAttachment, this.remove);
    if (!isBrowser()) void makeCacheFolder();
  }

  /** Where views find the file: a path, or an address in the browser build. */
  pathForFile(file: File | null | undefined): string | null {
    return file ? this.files.placeOf(file) : null;
  }

  /** Resolves with whether all files that are being added to the draft have come. */
  filesArrive(headerMessageId: string): Promise<boolean> {
    return filesArrive(headerMessageId);
  }

  /** For what is dragged from a message into a draft: anybody can claim to drag that. */
  isPathOfAttachment(path: string): boolean {
    return this.files.isPlaceOfOurs(path);
  }

  canPreviewFile(file: File | null | undefined): boolean {
    return Boolean(file) && this.files.canPreview(file!);
  }

  /** Nothing: files are there or not. */
  getDownloadDataForFile(_fileId: string): undefined {
    return undefined;
  }

  getDownloadDataForFiles(fileIds: readonly string[]): Record<string, undefined> {
    return Object.fromEntries(fileIds.map(id => [id, undefined]));
  }

  /** Mail is for reading here: few people have another program that could show it. */
  private open(file: File): Promise<void> {
    const isMail = browserPreviewKind(file) === 'message';
    return isMail ? this.files.preview(file) : this.files.open(file);
  }

  /** For the browser build, where files have no path. */
  _onAddBrowserBlob({ blob, ...attachment }: PickedFile): Promise<void> {
    needDraft(attachment.headerMessageId);
    return attachFromBrowser({ ...attachment, source: blob });
  }

  private async remove(headerMessageId: string, removed: File): Promise<void> {
    if (!removed) return;
    await changeFiles(headerMessageId, files => files.filter(({ id }) => id !== removed.id));
    await this.files.forget(removed);
  }
}

export const AttachmentStore = new AttachmentStoreClass();

function needDraft(headerMessageId: string): void {
  if (!headerMessageId) {
    throw new Error('You need to pass the headerID of the message (draft) this Action refers to');
  }
}
