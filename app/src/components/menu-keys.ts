import type { KeyboardEvent } from 'react';

/** Has the arrow keys move the focus within a menu, and no list around it. */
export function moveByArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  event.stopPropagation();
  const choices = [...event.currentTarget.querySelectorAll<HTMLElement>('[role^=menuitem]')];
  const index = choices.indexOf(document.activeElement as HTMLElement);
  choices.at((index + step) % choices.length)!.focus();
}
