import { distinctUntilChanged, interval, map, startWith, type Observable } from 'rxjs';

const CHECK_INTERVAL_MS = 60_000;

/** Today at once, and each day that begins. A timer until midnight would be late after the computer's sleep. */
export function days(): Observable<string> {
  return interval(CHECK_INTERVAL_MS).pipe(
    startWith(0),
    map(() => new Date().toDateString()),
    distinctUntilChanged(),
  );
}
