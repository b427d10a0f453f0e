import type { KeyboardEvent, SyntheticEvent } from 'react';

/**
 * Lets any element be pressed like a button: with the pointer, or with Enter or Space while it has the
 * focus. The keys go no further, since the window has shortcuts on them.
 */
export function pressable(press: (event: SyntheticEvent) => void) {
  return {
    role: 'button',
    tabIndex: 0,
    onClick: press,
    onKeyDown(event: KeyboardEvent) {
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return;
      event.preventDefault();
      event.stopPropagation();
      press(event);
    },
  };
}
