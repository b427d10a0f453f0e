import { askService, mailPath } from '../../../services/hosted-service/ask-service';
import type { File } from '../../models/file';

/**
 * Whoever signs in again goes on with the same drafts. The others come from what stands before a service
 * that is just being started.
 */
const PASSING = [401, 502, 503, 504];

/** The hosted service has answered, and will never take the file. */
export class UploadRefused extends Error {}

/** Puts a file where the service takes the attachments of drafts from. */
export async function uploadFile(accountId: string, file: File, content: Blob): Promise<void> {
  const name = encodeURIComponent(file.safeDisplayName());
  const path = mailPath(accountId, `files/${encodeURIComponent(file.id)}/${name}`);
  const headers = { 'Content-Type': 'application/octet-stream' };
  const { ok, status } = await askService(path, { method: 'PUT', headers, body: content });
  if (ok) return;
  const message = `upload failed: HTTP ${status}`;
  const isPassing = PASSING.includes(status);
  throw isPassing ? new Error(message) : new UploadRefused(message);
}
