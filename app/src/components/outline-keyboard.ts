import type { KeyboardEvent } from 'react';
import { arrowKeys } from './arrow-keys';

const ITEM = '[role="treeitem"]';

/** Moves through a tree, and opens, closes and chooses its entries. */
export function pressKeyInTree(event: KeyboardEvent<HTMLElement>): void {
  if (event.target instanceof HTMLInputElement) return;
  // With Alt held, the left arrow leads back.
  if (event.altKey || event.ctrlKey || event.metaKey) return;
  const tree = event.currentTarget;
  const items = [...tree.querySelectorAll<HTMLElement>(ITEM)].filter(
    item => !item.parentElement!.closest(`${ITEM}[aria-expanded="false"]`),
  );
  const index = items.indexOf(document.activeElement as HTMLElement);
  const item = items[index];
  const isExpanded = item?.getAttribute('aria-expanded');
  const focus = (next: HTMLElement | null | undefined) => {
    if (!next) return;
    // The Tab key leads back to where the person was.
    if (item) item.tabIndex = -1;
    next.tabIndex = 0;
    next.focus();
  };
  const click = (selector: string) => item?.querySelector<HTMLElement>(selector)?.click();
  const { back, onwards } = arrowKeys();

  switch (event.key) {
    case 'ArrowDown':
      focus(items[index + 1]);
      event.stopPropagation();
      break;
    case 'ArrowUp':
      focus(items[index - 1]);
      event.stopPropagation();
      break;
    case onwards:
      if (isExpanded === 'false') click('.disclosure-triangle');
      if (isExpanded === 'true') focus(items[index + 1]);
      break;
    case back:
      if (isExpanded === 'true') click('.disclosure-triangle');
      else focus(enclosingItem(item, tree));
      break;
    case 'Home':
      focus(items[0]);
      break;
    case 'End':
      focus(items.at(-1));
      break;
    case 'Enter':
    case ' ':
      click('.item');
      break;
    default:
      return;
  }
  event.preventDefault();
}

function enclosingItem(item: HTMLElement | undefined, tree: HTMLElement) {
  const enclosing = item?.parentElement!.closest<HTMLElement>(ITEM);
  return enclosing && tree.contains(enclosing) ? enclosing : null;
}
