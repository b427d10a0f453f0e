import { isRTL } from '../intl';

/** The keys that lead on and back along a line, which begins at the right in some languages. */
export function arrowKeys() {
  return isRTL
    ? ({ onwards: 'ArrowLeft', back: 'ArrowRight' } as const)
    : ({ onwards: 'ArrowRight', back: 'ArrowLeft' } as const);
}
