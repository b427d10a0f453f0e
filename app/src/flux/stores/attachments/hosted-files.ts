import { rootURLForServer } from '../../../config/service-root';
import { hub } from '../../../global/hub';
import { localized } from '../../../intl';
import { browserDownload } from '../../../platform/browser-download';
import { fileAt } from '../../../platform/web-files';
import { currentFileToken } from '../../../services/hosted-service/file-token';
import { browserPreviewKind } from '../../../services/preview-kind';
import type { File } from '../../models/file';
import { AccountStore } from '../account-store';
import { AwaitedFilesStore } from '../awaited-files-store';
import type { AttachmentFiles, DraftAttachment } from './attachment-files';
import { tellingOfFailure } from './download-failure';
import { attach, changeFiles, filesArrive, type FileFacts } from './draft-files';
import { uploadFile, UploadRefused } from './upload-file';
import {
  deliverWaitingFile,
  forgetWaitingFile,
  isWaitingFile,
  keepWaitingFile,
  shownAddressOf,
  waitingContent,
} from './waiting-files';

/** Browsers take several downloads at once for an attack. */
const PAUSE_BETWEEN_DOWNLOADS_MS = 350;

const VIEWABLE_TYPES =
  /^(application\/pdf|text\/plain|image\/(png|jpeg|jpg|gif|webp|bmp|svg\+xml))$/i;
const VIEWABLE_NAMES = /\.(pdf|png|jpg|jpeg|gif|webp|bmp|svg|txt|log)$/i;

/** Attachments as resources of the hosted service, for the browser build. */
export const hostedFiles: AttachmentFiles = {
  placeOf: file => shownAddressOf(file) ?? readableAddressOf(file),
  isPlaceOfOurs: () => false,
  canPreview: file => browserPreviewKind(file) !== null,
  /** The service fetches what is asked for by its address. */
  fetch: () => undefined,

  async open(file) {
    const url = readableAddressOf(file);
    if (!url) return;
    const isInTab = isViewableInBrowser(file) && !isWaitingFile(file);
    if (isInTab) window.open(url, '_blank', 'noopener');
    else await tellingOfFailure(file, () => download(file, url));
  },

  async preview(file) {
    const url = readableAddressOf(file);
    if (!url) return;
    // It is drawn above the stores, and rarely needed.
    const { openAttachmentPreview } = require('../../../components/attachment-preview');
    openAttachmentPreview({
      file,
      read: async (signal: AbortSignal) => (await contentOf(file, url, signal)).arrayBuffer(),
      save: async (name: string, content: Blob) => browserDownload(name, content),
      onDownload: () => void hostedFiles.save(file),
    });
  },

  async save(file) {
    const url = readableAddressOf(file);
    if (url) await tellingOfFailure(file, () => download(file, url));
  },

  async saveAll(files) {
    const saved: string[] = [];
    for (const file of files) {
      const url = readableAddressOf(file);
      if (!url) continue;
      await tellingOfFailure(file, async () => {
        await download(file, url);
        saved.push(file.filename ?? '');
        await new Promise(resolve => setTimeout(resolve, PAUSE_BETWEEN_DOWNLOADS_MS));
      });
    }
    return saved;
  },

  async select(headerMessageId) {
    const properties = ['openFile', 'multiSelections'] as const;
    const attachAll = (_names: readonly string[], picked: readonly globalThis.File[] = []) => {
      for (const source of picked) void attachFromBrowser({ headerMessageId, source });
    };
    await AppEnv.showOpenDialog({ properties }, attachAll);
  },

  /** The service keeps what it has got. */
  forget: forgetWaitingFile,
};

/** Adds what the browser has let the person pick, or what a page has made. */
export function attachFromBrowser(attachment: DraftAttachment<Blob>): Promise<void> {
  return attach(attachment, factsOf, async (file, blob) => {
    const session = await hub().DraftStore.sessionToWriteIn(attachment.headerMessageId);
    const accountId = session?.draft()?.accountId;
    if (!accountId) throw new Error(localized('The draft is no longer there.'));
    // Where it lies, also when the draft moves to another account.
    file.accountId = accountId;
    try {
      await keepWaitingFile(file, blob);
    } catch {
      // As in private windows of some browsers.
      return uploadAtOnce(accountId, file, blob);
    }
    void uploadBehind(attachment.headerMessageId, file);
  });
}

async function factsOf(blob: Blob): Promise<FileFacts> {
  const filename = (blob as Partial<globalThis.File>).name || 'attachment';
  try {
    // For Firefox a folder is an empty file, of which it would also give a part.
    await (blob.size > 0 ? blob.slice(0, 1) : blob).arrayBuffer();
  } catch (cause) {
    // A folder that was dropped looks like a file until somebody reads it.
    throw new Error(
      localized('%@ is a directory. Try compressing it and attaching it again.', filename),
      { cause },
    );
  }
  return { filename, size: blob.size, contentType: blob.type || undefined };
}

/** The draft has the file already, and the person goes on. */
async function uploadBehind(headerMessageId: string, file: File): Promise<void> {
  try {
    if (await deliverWaitingFile(file.accountId!, file)) return;
    await filesArrive(headerMessageId);
    await changeFiles(headerMessageId, files => files.filter(({ id }) => id !== file.id));
  } catch (error) {
    console.warn('[attachments] The file waits for a connection', error);
  }
}

async function uploadAtOnce(accountId: string, file: File, content: Blob): Promise<void> {
  try {
    await uploadFile(accountId, file, content);
  } catch (error) {
    if (error instanceof UploadRefused) throw error;
    // Browsers say no more than "Failed to fetch".
    throw new Error(
      localized(
        'Quenby could not reach the mail server to perform this action. Check your connection and try again.',
      ),
      { cause: error },
    );
  }
}

/** Adds a file that was dropped or pasted, by the path under which this page knows it. */
export function attachFromPage(attachment: DraftAttachment<string>): Promise<void> {
  const source = Promise.resolve(attachment.source).then(fileAt);
  return attachFromBrowser({ ...attachment, source });
}

/** Whether a browser's tab shows it. A known type says more than the name. */
export function isViewableInBrowser(file: File): boolean {
  const type = file.contentType?.split(';')[0]!.trim();
  if (type && type !== 'application/octet-stream') return VIEWABLE_TYPES.test(type);
  return VIEWABLE_NAMES.test(file.filename || file.safeDisplayName());
}

function readableAddressOf(file: File): string | null {
  const address = addressOf(file, file.accountId || AccountStore.accounts()[0]?.id);
  const token = currentFileToken();
  return address && token ? `${address}?ft=${encodeURIComponent(token)}` : address;
}

function addressOf(file: File, accountId: string | undefined): string | null {
  if (!accountId) return null;
  const [account, id, name] = [accountId, file.id, file.safeDisplayName()].map(encodeURIComponent);
  return `${rootURLForServer('identity')}/mail/${account}/files/${id}/${name}`;
}

async function download(file: File, url: string): Promise<void> {
  const content = await AwaitedFilesStore.until(file.id, contentOf(file, url));
  browserDownload(file.filename || file.safeDisplayName(), content);
}

async function contentOf(file: File, url: string, signal?: AbortSignal): Promise<Blob> {
  const content = await waitingContent(file);
  if (content) return content;
  const response = await fetch(url, { signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.blob();
}
