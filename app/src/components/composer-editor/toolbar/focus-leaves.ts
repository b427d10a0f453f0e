import type { FocusEvent } from 'react';

/** When another program gets the keyboard, there is no element that it has gone to. */
export const closesWhenFocusLeaves = (close: () => void) => (event: FocusEvent) => {
  const { currentTarget, relatedTarget } = event;
  if (relatedTarget && !currentTarget.contains(relatedTarget)) close();
};
