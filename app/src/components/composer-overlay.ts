import { notAvailableYet } from '../platform/missing-operations';

/** Shows a draft over the page of the browser build, which has no other windows. */
export function openComposerOverlay(_headerMessageId: string): void {
  notAvailableYet('openComposerOverlay');
}
