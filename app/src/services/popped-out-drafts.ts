/** The drafts that are open in a composer above the page. Only the browser build has one. */
const poppedOut = new Set<string>();
const listeners = new Set<() => void>();

export function isDraftPoppedOut(headerMessageId: string): boolean {
  return poppedOut.has(headerMessageId);
}

/** False closes the composer. */
export function setDraftPoppedOut(headerMessageId: string, isPoppedOut: boolean): void {
  if (isPoppedOut) poppedOut.add(headerMessageId);
  else poppedOut.delete(headerMessageId);
  for (const notify of [...listeners]) notify();
}

/** Returns what ends the listening. */
export function onPoppedOutDraftsChange(notify: () => void): () => void {
  listeners.add(notify);
  return () => void listeners.delete(notify);
}
