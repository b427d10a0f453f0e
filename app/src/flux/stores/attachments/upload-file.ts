import { localized } from '../../../intl';
import {
  askService,
  isRefusedForGood,
  mailPath,
} from '../../../services/hosted-service/ask-service';
import type { File } from '../../models/file';

/** The hosted service has answered, and will never take the file. */
export class UploadRefused extends Error {}

/** Puts a file where the service takes the attachments of drafts from. */
export async function uploadFile(accountId: string, file: File, content: Blob): Promise<void> {
  const name = encodeURIComponent(file.safeDisplayName());
  const path = mailPath(accountId, `files/${encodeURIComponent(file.id)}/${name}`);
  const headers = { 'Content-Type': 'application/octet-stream' };
  const { ok, status } = await askService(path, { method: 'PUT', headers, body: content });
  if (ok) return;
  const message =
    status === 413
      ? localized('The mail service takes no files of this size.')
      : `upload failed: HTTP ${status}`;
  throw isRefusedForGood(status) ? new UploadRefused(message) : new Error(message);
}
