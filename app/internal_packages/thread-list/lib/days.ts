import { minutes } from 'quenby-observables';
import { distinctUntilChanged, map, startWith, type Observable } from 'rxjs';

/** Today at once, and each day that begins. */
export function days(): Observable<string> {
  return minutes.pipe(
    startWith(0),
    map(() => new Date().toDateString()),
    distinctUntilChanged(),
  );
}
