import { interval, share } from 'rxjs';

/**
 * A tick each minute, for what is true for a time only, such as "today". One timer serves all who listen. A
 * timer until midnight would be late after the computer's sleep.
 */
export const minutes = interval(60_000).pipe(share());
