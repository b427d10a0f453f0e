/**
 * Files as they were attached. They lie in this browser, also when the page goes, until the hosted service
 * has them. No draft that lists them may reach it before.
 */
import type { File } from '../../models/file';
import { nameOfReplica } from '../../../services/browser-database';
import { uploadFile, UploadRefused } from './upload-file';
import { OWNER, WAITING_FILES } from './waiting-file-cache';

/** Where this page shows those that are waiting, or were when it began. */
const addresses = new Map<string, string>();
const waiting = new Set<string>();
/** What is on its way at this moment. A slow one would otherwise begin anew with each save of its draft. */
const uploads = new Map<string, Promise<boolean>>();

const keyOf = (id: string) => `/waiting-files/${encodeURIComponent(id)}`;

/** What an earlier page has left. The client also starts where the browser keeps nothing. */
export async function rememberWaitingFiles(): Promise<void> {
  const isKept = await globalThis.caches?.has(WAITING_FILES).catch(() => false);
  if (!isKept) return;
  const cache = await caches.open(WAITING_FILES);
  for (const request of await cache.keys()) {
    const kept = (await cache.match(request))!;
    // Earlier versions have named nobody.
    const owner = kept.headers.get(OWNER) ?? nameOfReplica();
    if (owner !== nameOfReplica()) continue;
    note(decodeURIComponent(request.url.split('/').pop()!), await kept.blob());
  }
}

export async function keepWaitingFile({ id }: File, content: Blob): Promise<void> {
  const cache = await caches.open(WAITING_FILES);
  await cache.put(keyOf(id), new Response(content, { headers: { [OWNER]: nameOfReplica() } }));
  note(id, content);
}

function note(id: string, content: Blob): void {
  waiting.add(id);
  addresses.set(id, URL.createObjectURL(content));
}

export function isWaitingFile({ id }: File): boolean {
  return waiting.has(id);
}

/** For pictures within this page only: in a tab of its own, a stranger's file would be a part of the site. */
export function shownAddressOf({ id }: File): string | undefined {
  return addresses.get(id);
}

export async function waitingContent({ id }: File): Promise<Blob | undefined> {
  if (!waiting.has(id)) return undefined;
  return (await (await caches.open(WAITING_FILES)).match(keyOf(id)))?.blob();
}

/** Brings those of a draft to the service. Fails when it cannot be reached. */
export async function deliverWaitingFiles(
  accountId: string,
  files: readonly File[],
): Promise<void> {
  for (const file of files.filter(isWaitingFile)) await deliverWaitingFile(accountId, file);
}

/** Resolves with whether the service has taken it. Fails when it cannot be reached. */
export function deliverWaitingFile(accountId: string, file: File): Promise<boolean> {
  const upload = uploads.get(file.id) ?? deliver(accountId, file);
  uploads.set(file.id, upload);
  const end = () => void uploads.delete(file.id);
  upload.then(end, end);
  return upload;
}

async function deliver(accountId: string, file: File): Promise<boolean> {
  const content = await waitingContent(file);
  let isTaken = true;
  try {
    if (content) await uploadFile(accountId, file, content);
  } catch (error) {
    if (!(error instanceof UploadRefused)) throw error;
    isTaken = false;
    // The text shall not wait for a file that will never arrive.
    void AppEnv.showErrorDialog(`${file.displayName()}: ${error.message}`);
  }
  await forgetWaitingFile(file);
  return isTaken;
}

export async function forgetWaitingFile({ id }: Pick<File, 'id'>): Promise<void> {
  if (waiting.delete(id)) await (await caches.open(WAITING_FILES)).delete(keyOf(id));
}

/** For whoever signs out. Those of others belong to drafts that are still here. */
export async function deleteWaitingFiles(): Promise<void> {
  // The page may not have come so far yet.
  await rememberWaitingFiles();
  for (const id of [...waiting]) await forgetWaitingFile({ id });
}
