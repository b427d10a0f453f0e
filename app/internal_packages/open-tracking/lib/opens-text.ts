import { localized } from 'quenby-exports';

/** The largest number that a header has room for. */
const MOST_IN_HEADER = 999;

/** How often a message was opened. */
export function opensText(count: number): string {
  return count === 1 ? localized('1 open') : localized('%@ opens', count);
}

export function shortOpensText(count: number): string {
  if (count === 0) return localized('No opens');
  return count > MOST_IN_HEADER ? localized('%@ opens', `${MOST_IN_HEADER}+`) : opensText(count);
}
