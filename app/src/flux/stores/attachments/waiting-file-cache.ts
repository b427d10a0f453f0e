/** Where the browser keeps files that the hosted service does not have yet, of everybody who signs in here. */
export const WAITING_FILES = 'quenby-waiting-files';

/** The header that names the replica whose drafts list the file. */
export const OWNER = 'Quenby-Owner';

export async function deleteFilesOf(replicaName: string): Promise<void> {
  if (!(await caches.has(WAITING_FILES))) return;
  const cache = await caches.open(WAITING_FILES);
  for (const request of await cache.keys()) {
    const kept = await cache.match(request);
    if (kept?.headers.get(OWNER) === replicaName) await cache.delete(request);
  }
}
