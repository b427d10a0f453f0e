import { windowBridge } from '../platform/window-bridge';

/** The height of the toolbars that the window has heard of. */
let reportedHeight = 0;

/** Puts each column's toolbar right above the column, as it stands in its sheet at the moment. */
export function placeAboveColumns(container: HTMLElement, depth: number): void {
  const sheet = document.querySelectorAll('[data-role="Sheet"]')[depth];
  const columnNumbered = (index: string) =>
    sheet?.querySelector<HTMLElement>(`:scope > [data-column="${index}"]`);
  for (const toolbar of container.querySelectorAll<HTMLElement>(':scope > [data-column]')) {
    const column = columnNumbered(toolbar.dataset.column!);
    toolbar.style.display = column ? 'block' : 'none';
    if (!column) continue;
    toolbar.style.left = `${column.offsetLeft}px`;
    toolbar.style.width = `${column.offsetWidth}px`;
  }
  const height = container.closest<HTMLElement>('.sheet-toolbar')?.offsetHeight ?? reportedHeight;
  if (height === reportedHeight) return;
  reportedHeight = height;
  windowBridge.setSheetOffset(height);
}
