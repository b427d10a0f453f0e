/**
 * Stores, actions, settings and live queries as observables, to be combined with RxJS. Nothing is
 * listened to before somebody subscribes, and ending the subscription ends exactly what it began.
 */
import { Observable } from 'rxjs';
import * as sources from '../flux/observables/sources';

export * from '../flux/observables/sources';
export { minutes } from '../dates/minutes';
export { Categories, CategoryObservable } from '../flux/observables/categories';

// The person's own packages get the library from us, and find them on its class too.
Object.assign(Observable, sources);
