import { Range } from 'slate';
import type { ReactEditor } from 'slate-react';
import { unzoomed } from '../../platform/page-zoom';

/** Letters that touch the edge look cut off. */
const ROOM_BELOW = 4;

/**
 * Scrolls to where the person writes: above what lies below the text, and below the toolbar, which stays at the
 * top. The editor by itself knows nothing of the toolbar, and jumps when it is told.
 */
export function showCaret({ selection }: ReactEditor, selected: globalThis.Range): void {
  const caret = selected.cloneRange();
  // Of a longer selection, the end that moves.
  caret.collapse(selection !== null && Range.isBackward(selection));
  const drawn = caret.getBoundingClientRect();
  const region = caret.startContainer.parentElement?.closest('.scroll-region-content');
  if (!region || drawn.height === 0) return;
  const line = unzoomed(drawn);
  const view = unzoomed(region.getBoundingClientRect());
  const covered = parseFloat(getComputedStyle(region).scrollPaddingTop) || 0;
  const below = line.bottom + ROOM_BELOW - view.bottom;
  const above = view.top + covered - line.top;
  if (below > 0) region.scrollTop += below;
  else if (above > 0) region.scrollTop -= above;
}
