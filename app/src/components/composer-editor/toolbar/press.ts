import type { MouseEvent } from 'react';

/**
 * Acts as soon as the mouse button goes down, and leaves the keyboard and the selection with the
 * editor. A click without a mouse comes from a screen reader.
 */
export const onPress = (act: () => void) => ({
  onMouseDown(event: MouseEvent) {
    event.preventDefault();
    if (event.button === 0) act();
  },
  onClick(event: MouseEvent) {
    if (event.detail === 0) act();
  },
});
